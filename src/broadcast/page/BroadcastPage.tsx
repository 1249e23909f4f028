import type { ReactElement } from 'react';
import { Button, Screen } from '../../kit/index.ts';
import type { Account } from '../../session/state/sessionDetails.ts';
import type { WindowMeeting } from '../../vorbels/windowMeeting.ts';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';

export type BroadcastPageProps = {
  council: Account;
  broadcast: SignedInBroadcast;
  /** The meeting whose broadcast was asked for on another page. */
  askedFor: WindowMeeting | null;
  onAskedForDone: () => void;
  onOpenMeeting: (meetingId: number, tab: 'publishing') => void;
  onCheckSession: () => void;
  onBack: () => void;
};

export default function BroadcastPage({ onBack }: BroadcastPageProps): ReactElement {
  return (
    <Screen title="Broadcast" footer={<Button onPress={onBack}>Back</Button>}>
      {null}
    </Screen>
  );
}
