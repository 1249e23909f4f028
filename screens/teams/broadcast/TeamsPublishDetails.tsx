import type { ReactElement } from 'react';
import type { PublishDetails as Details } from '../../broadcast/anotherSystem/publishDetails.ts';
import { PublishDetails } from '../../broadcast/gettingReady/PublishDetails.tsx';
import { TEAMS_READY_WORDS } from '../teamsWords.ts';

/** Whoever has them can broadcast for the council: they are hidden from a shared screen. */
export function TeamsPublishDetails({
  details,
  ...props
}: {
  details: Details;
  withoutHeading?: boolean;
}): ReactElement {
  return (
    <PublishDetails
      {...props}
      withoutLogin
      names={TEAMS_READY_WORDS.publishDetails}
      details={{ ...details, serverIsSecret: true, streamNameIsSecret: true }}
    />
  );
}
