import { meetingKnownBy } from '../../vorbels/meetings/windowMeeting.ts';
import type { AnotherSystemBroadcast, SoundFrom } from '../anotherSystem/anotherSystemBroadcast.ts';
import type { BroadcastController } from '../controller/broadcastController.ts';

/**
 * Moves the prepared meeting between this device and another system. It stays prepared at vorbels.
 */
export async function changeSoundFrom(
  {
    thisDevice,
    anotherSystem,
  }: { thisDevice: BroadcastController; anotherSystem: AnotherSystemBroadcast },
  soundFrom: SoundFrom,
): Promise<void> {
  const forTheOther = thisDevice.actions.anotherSystem;
  if (soundFrom === 'anotherSystem') {
    const { meetingId, meetingTitle } = thisDevice.state().capture;
    anotherSystem.actions.takeOver(meetingKnownBy(meetingId, meetingTitle));
    const isEnded = await forTheOther.endTheCaptureKeepingItPrepared();
    if (!isEnded) anotherSystem.actions.handBack();
    return;
  }
  const { meetingId, meetingTitle } = anotherSystem.state();
  const { meetings } = thisDevice.state();
  const listed =
    meetings.read === 'loaded' ? meetings.meetings.find(({ id }) => id === meetingId) : undefined;
  anotherSystem.actions.handBack();
  forTheOther.broadcastFromThisDevice(listed ?? meetingKnownBy(meetingId, meetingTitle));
}
