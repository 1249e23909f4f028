/*
 * Lists what has to be entered in the other system, each with a button to copy it and, for a
 * secret, one to show or hide it. detailsOf turns the props into uniform rows, and the rest works
 * on those rows alone. The name of a row ties everything together: it is the React key, the entry
 * in `shown` and the mark of what was last copied. Names within one list must therefore differ.
 */
import { type ReactElement, useContext, useState } from 'react';
import { Button } from '../../kit/index.ts';
import type { PublishDetails as Details } from '../anotherSystem/publishDetails.ts';
import { ConsoleHeadings } from '../console/Panel.tsx';
import {
  LABEL_PASSWORD,
  LABEL_USER,
  LABEL_WHAT_TO_PASTE,
  LABEL_WHAT_TO_TYPE,
  MESSAGE_HIDDEN,
  MESSAGE_NONE_NEEDED,
} from '../words/anotherSystem.ts';
import { copyThisLabel, useCopying } from '../../kit/state/useCopying.ts';
import { PUBLISH_DETAILS_WORDS } from '../words/gettingReady.ts';
import './publishDetails.css';

export type PublishDetailsProps = {
  details: Details & { serverIsSecret?: boolean; streamNameIsSecret?: boolean };
  /** The names that the other system has for these fields. */
  names?: { server: string; streamName: string };
  /**
   * Leaves out the user and password rows, and changes the heading from typing to pasting.
   */
  withoutLogin?: boolean;
  /** True if what is around this has the same heading. */
  withoutHeading?: boolean;
};

/**
 * A null value means that the field isn't needed. Its row then shows a message and has no buttons.
 */
type Detail = { name: string; value: string | null; isSecret: boolean };

/** The address and key that the officer types into the other system. */
export function PublishDetails(props: PublishDetailsProps): ReactElement {
  const { withoutLogin = false, withoutHeading = false } = props;
  const details = detailsOf(props);
  // Counts only secrets that have a value, as only those get a button to show them. With two or
  // more, each button's label names its field, since a bare 'Show' wouldn't tell a screen reader's
  // user which one is meant.
  const secrets = details.filter(({ isSecret, value }) => isSecret && value !== null);
  // Holds the names of the rows shown in full. It starts empty, so each secret is hidden until
  // asked for, and a row stays shown if its value changes under the same name.
  const [shown, setShown] = useState<readonly string[]>([]);
  const { copied, copy } = useCopying();
  const { within: Heading } = useContext(ConsoleHeadings);
  return (
    <div>
      {!withoutHeading && (
        <Heading>{withoutLogin ? LABEL_WHAT_TO_PASTE : LABEL_WHAT_TO_TYPE}</Heading>
      )}
      {!withoutLogin && <p className="small">{PUBLISH_DETAILS_WORDS.separateFields}</p>}
      <dl className="publish-details">
        {details.map(({ name, value, isSecret }) => {
          // Only affects what is displayed. Copy takes the real value even while the row is
          // hidden.
          const isHidden = isSecret && !shown.includes(name);
          const verb = isHidden ? 'Show' : 'Hide';
          return (
            <div key={name}>
              <dt>{name}</dt>
              {value === null ? (
                <dd>{MESSAGE_NONE_NEEDED}</dd>
              ) : (
                <>
                  <dd data-value={!isHidden || undefined}>{isHidden ? MESSAGE_HIDDEN : value}</dd>
                  <dd className="publish-details__buttons">
                    {isSecret && (
                      <Button
                        variant="quiet"
                        {...(secrets.length > 1 && { 'aria-label': showOrHideLabel(verb, name) })}
                        onPress={() =>
                          setShown(
                            isHidden ? [...shown, name] : shown.filter((one) => one !== name),
                          )
                        }
                      >
                        {verb}
                      </Button>
                    )}
                    <Button
                      variant="quiet"
                      aria-label={copyThisLabel(name)}
                      onPress={() => copy(name, value)}
                    >
                      Copy
                    </Button>
                  </dd>
                </>
              )}
              <dd className="small">
                <span role="status">{copied?.what === name && copied.says}</span>
              </dd>
            </div>
          );
        })}
      </dl>
    </div>
  );
}

/**
 * Server and stream name come first, under the caller's names if given. The row order is the order
 * on the screen.
 */
function detailsOf({ details, names, withoutLogin }: PublishDetailsProps): Detail[] {
  const { server, streamName } = names ?? PUBLISH_DETAILS_WORDS;
  // These two are secret only if the caller says so with true; a missing flag leaves the value in
  // view. The password below is secret in every case.
  const address = [
    { name: server, value: details.server, isSecret: details.serverIsSecret === true },
    { name: streamName, value: details.streamName, isSecret: details.streamNameIsSecret === true },
  ];
  if (withoutLogin) return address;
  return [
    ...address,
    { name: LABEL_USER, value: details.user, isSecret: false },
    { name: LABEL_PASSWORD, value: details.password, isSecret: true },
  ];
}

/**
 * For example, 'Show' and 'Stream key' give 'Show the stream key'.
 */
function showOrHideLabel(verb: 'Show' | 'Hide', what: string): string {
  return `${verb} the ${what.toLowerCase()}`;
}
