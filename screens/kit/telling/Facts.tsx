import { Fragment, type ReactElement, type ReactNode } from 'react';

/** Facts in two columns, each with its name. A fact that is null is left out. */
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
