import type { ReactElement } from 'react';
import { OutsideLink } from '../kit/index.ts';
import { safeWebAddress, shortAddressText } from '../vorbels/addresses.ts';
import type { MakersLink } from './links.tsx';

/**
 * Links to web pages. A line says that they open in the browser, and each has its address beside
 * it. A link without an address is left out.
 */
export function OutboundLinks({ links }: { links: readonly MakersLink[] }): ReactElement {
  return (
    <div>
      <p className="small">Links here open in your web browser.</p>
      <ul className="links">
        {links.map(({ name, address: given }) => {
          const address = safeWebAddress(given);
          return (
            address !== null && (
              <li key={name}>
                <OutsideLink address={address}>{name}</OutsideLink>{' '}
                <span className="small" aria-hidden="true">
                  {shortAddressText(address)}
                </span>
              </li>
            )
          );
        })}
      </ul>
    </div>
  );
}
