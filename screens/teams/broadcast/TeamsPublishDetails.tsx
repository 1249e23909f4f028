import type { ReactElement } from 'react';
import type { PublishDetails as Details } from '../../broadcast/anotherSystem/publishDetails.ts';
import { PublishDetails } from '../../broadcast/gettingReady/PublishDetails.tsx';
import { TEAMS_READY_WORDS } from '../teamsWords.ts';

/**
 * The address and key for Teams. They are hidden at first, as the screen may be shared and whoever
 * has them can broadcast for the council.
 */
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
