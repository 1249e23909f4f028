import { Fragment, type ReactElement, type ReactNode } from 'react';

/** Names and what they are, in two columns. A fact that is null is left out. */
export function Facts({
  facts,
  id,
}: {
  facts: readonly (readonly [name: string, fact: ReactNode])[];
  id?: string;
}): ReactElement {
  return (
    <dl className="facts" id={id}>
      {facts.map(
        ([name, fact]) =>
          fact !== null && (
            <Fragment key={name}>
              <dt>{name}</dt>
              <dd>{fact}</dd>
            </Fragment>
          ),
      )}
    </dl>
  );
}
