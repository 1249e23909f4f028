import type { ReactElement } from 'react';

export type Figure = { name: string; value: string; line?: string | undefined };

/** Large numbers, each with its name above and a small line below. */
export function Figures({
  figures,
  acrossFour = false,
}: {
  figures: readonly Figure[];
  /** True for four in a row and not three. */
  acrossFour?: boolean;
}): ReactElement {
  return (
    <dl className={acrossFour ? 'counts counts--four' : 'counts'}>
      {figures.map(({ name, value, line }) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
          <dd className="small">{line ?? '\u00a0'}</dd>
        </div>
      ))}
    </dl>
  );
}
