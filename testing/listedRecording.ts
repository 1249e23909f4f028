import type { Recording } from '../protocol/finishProtocol.ts';

type Told = Pick<
  Recording,
  'id' | 'council' | 'meetingId' | 'meetingTitle' | 'beganAt' | 'lastSoundAt' | 'lastRecordedAt'
>;

/** A broadcast's recording as the finishing process lists it: joined, and not yet decided on. */
export function listedRecording(told: Told & Partial<Recording>): Recording {
  return {
    over: true,
    joined: true,
    joining: false,
    joinFailed: false,
    sending: 'undecided',
    waitingFor: null,
    sentBytes: 0,
    totalBytes: 0,
    made: 'broadcast',
    lengthSeconds: null,
    heldBecause: null,
    dueBecause: [],
    silenceFilledSeconds: null,
    released: false,
    setAside: false,
    sentAt: 0,
    sentLineShown: false,
    refusedBecause: null,
    answerWanted: null,
    ...told,
  };
}
