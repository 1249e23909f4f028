/** The notices about recordings that are being sent. Each stays long enough to be read. */
import type { Recording } from '../../../../protocol/finishProtocol.ts';
import { sendingNoticeFor, type SendingNotice } from '../../words/sending.ts';
import type { Controller } from '../controller.ts';
import type { Watch } from '../../../kit/state/watches.ts';

const BEING_SENT_SHOWN_MILLISECONDS = 3000;

export function sendingNotices({ known, parts }: Controller): SendingNotice[] {
  const { council, deviceKind, capture } = parts;
  const ofThisCouncil = known.recordings.list.filter(
    (recording) => recording.council === council && !recording.setAside,
  );
  const isStillShown = (id: string) =>
    (known.recordings.seenBeingSent.get(id) ?? -Infinity) + BEING_SENT_SHOWN_MILLISECONDS >
    parts.monotonicNow();
  const shown = new Map(ofThisCouncil.map((recording) => [recording.id, recording]));
  return [...shown.values()].flatMap((recording) => {
    const asShown: Recording =
      recording.sending !== 'going' && isStillShown(recording.id)
        ? { ...recording, sending: 'going', waitingFor: null }
        : recording;
    return sendingNoticeFor(asShown, council, deviceKind, capture?.sendsOnlyWhileOpen) ?? [];
  });
}

/** Some notices end after a time, without any other change. */
export function watchForTheNextNotices(controller: Controller): Watch {
  const { parts, changed } = controller;
  return {
    key: () => whenTheNoticesChange(controller)?.toString() ?? null,
    begin() {
      const left = (whenTheNoticesChange(controller) ?? 0) - parts.monotonicNow();
      return parts.timers.after(left, changed);
    },
  };
}

/** Gives a time by the monotonic clock, or null while no notice changes by itself. */
function whenTheNoticesChange({ known, parts }: Controller): number | null {
  const now = parts.monotonicNow();
  const ends = [...known.recordings.seenBeingSent.values()]
    .map((since) => since + BEING_SENT_SHOWN_MILLISECONDS)
    .filter((end) => end > now);
  return ends.length === 0 ? null : Math.min(...ends);
}
