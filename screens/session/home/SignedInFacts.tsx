/*
 * Shows who is signed in, for which council and on what device, with buttons to the Council and
 * About pages. On a narrow screen the same facts fold away behind one line.
 */
import type { ReactElement } from 'react';
import { platformInWords, roleInWords, signInMeansInWords } from '../../council/words.ts';
import { Button, Facts, Fold, isolated, useNarrowScreen, useReading } from '../../kit/index.ts';
import { describeThisClient } from '../../vorbels/account/clientInfo.ts';
import type { SessionDetails } from '../../vorbels/account/sessionDetails.ts';

export function SignedInFacts({
  details,
  onOpenPage,
}: {
  details: SessionDetails;
  onOpenPage: (page: string) => void;
}): ReactElement {
  const { account, person, signedInWith } = details;
  const { reading: client } = useReading(describeThisClient);
  const isNarrow = useNarrowScreen();
  // Falls back to the uid alone when the account has no title, so that no empty name stands before
  // the brackets.
  const council = account.title ? `${isolated(account.title)} (${account.uid})` : account.uid;
  const role = roleInWords(person.role);
  // The ellipsis stands for a failed reading as well as one still loading.
  const device =
    client.read === 'loaded'
      ? `${platformInWords(client.value.platform)}, version ${client.value.appversion} (build ${client.value.appbuild})`
      : '…';
  // Shared by both layouts. The const assertion keeps each entry a pair and not a loose array of
  // strings, so that it can be spread into the facts.
  const howAndWhere = [
    ['Signed in with', signInMeansInWords(signedInWith)],
    ['This device', device],
  ] as const;
  // On a narrow screen the council and role stand in the fold's own line, so the facts inside
  // leave them out.
  return (
    <section className="home__facts" aria-label="Your sign-in">
      {isNarrow ? (
        <Fold line={`${isolated(account.title) || account.uid} · ${role}`}>
          <Facts facts={[['Email', person.email], ...howAndWhere]} />
        </Fold>
      ) : (
        <Facts
          facts={[['Council', council], ['Email', person.email], ['Role', role], ...howAndWhere]}
        />
      )}
      <div className="buttons">
        <Button variant="quiet" onPress={() => onOpenPage('council')}>
          Council details
        </Button>
        <Button variant="quiet" onPress={() => onOpenPage('about')}>
          About Ondraval
        </Button>
      </div>
    </section>
  );
}
