import type { ReactElement } from 'react';
import { Fold } from '../../kit/index.ts';
import { licences } from './licences.ts';

/** One fold for each licence text, named after the packages that it belongs to. */
export function LicenceList(): ReactElement {
  const { packages, texts } = licences();
  return (
    <ul>
      {texts.map((text, index) => {
        const its = packages.filter((entry) => entry.text === index);
        const names = its.map(({ name, version }) => `${name} ${version}`).join(', ');
        return (
          <li key={names}>
            <Fold line={`${names} · ${its[0]?.licence}`}>
              <pre className="licence">{text}</pre>
            </Fold>
          </li>
        );
      })}
      {packages
        .filter(({ text }) => text === null)
        .map(({ name, version, licence }) => (
          <li key={name}>
            {name} {version} · {licence}. The package includes no licence text.
          </li>
        ))}
    </ul>
  );
}
