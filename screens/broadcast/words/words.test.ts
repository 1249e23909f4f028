import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import { lostBroadcastSentence } from './capture.ts';
import { checkRows } from './checks.ts';
import { networkCheckLine } from './networkCheck.ts';
import { takeOffQuestion } from './recordingsList.ts';
import { recordingFateSentence, sendingNoticeFor, sentSoFarLine } from './sending.ts';
import { microphoneNames } from './warnings.ts';

test('the sentence about a lost broadcast is complete even when its times are not known', () => {
  const wanted = { because: 'slept', lostAtClock: 0, backAtClock: 0 } as const;
  expect(lostBroadcastSentence(wanted, null, 7, 1000)).toBe(
    'This device slept and woke while broadcasting Meeting 7, and has sent nothing since. Is the meeting still going on?',
  );
});

test("a tablet's microphones of the same kind get different names", () => {
  const usb = { kind: 'usb', name: '' } as const;
  expect(microphoneNames([usb, usb, { kind: 'usb', name: 'Desk' }], 'tablet')).toEqual([
    'USB microphone',
    'USB microphone 2',
    'USB: Desk',
  ]);
});

test('while the capture does not answer, no check is ticked', () => {
  const status = {
    ...NOT_CAPTURING,
    link: 'connected',
    inputInUse: 1,
    onBattery: true,
    batteryPercent: 9,
    warnings: ['lowLevel', 'batteryLow'],
  } as const;
  const { rows, atTheEnd } = checkRows(
    { ...status, inputs: [], warnings: [...status.warnings] },
    false,
  );
  expect(rows.map(({ mark, word }) => `${mark} ${word}`)).toEqual([
    'tick OK',
    'tick OK',
    'tick OK',
    'warning Check',
    'tick Ready',
  ]);
  expect(rows[3]?.line).toBe('On battery, 9%');
  expect(atTheEnd).toEqual(['lowLevel']);
  const unknown = checkRows({ ...status, inputs: [], warnings: [] }, true).rows;
  expect(unknown.every(({ mark, word }) => mark === 'none' && word === 'Not known')).toBe(true);
});

test.each([
  [
    { what: 'vorbels', outcome: 'passed', milliseconds: 400 },
    'Ondraval was reached in 0.4 seconds.',
  ],
  [
    { what: 'publish', outcome: 'passed', milliseconds: 1000, way: 'proxy' },
    "The broadcast server accepted a test broadcast from this council, with no sound sent, through the network's proxy, in 1 second.",
  ],
  [
    { what: 'publish', outcome: 'notTried', milliseconds: 0 },
    'A test broadcast was not tried, because the broadcast server was not reached.',
  ],
  [{ what: 'upload', outcome: 'notTried', milliseconds: 0 }, null],
] as const)('network test %o', (result, line) => {
  expect(networkCheckLine(result, null, 'failed')).toBe(line);
});

test('an old recording is not said to stay for thirty days once it is off the list', () => {
  const recordedAt = Date.UTC(2026, 2, 1);
  const recording = { lastSoundAt: 0, lastRecordedAt: recordedAt } as Recording;
  const asked = (now: number) => takeOffQuestion(recording, 'Planning', now);
  expect(asked(Date.UTC(2026, 2, 31) - 1)).toContain('keeps it for 30 days');
  expect(asked(Date.UTC(2026, 2, 31))).toContain('removes it at once, and it cannot be got back.');
  const atAnUnknownTime = { ...recording, lastRecordedAt: 0, beganAt: 0 };
  expect(takeOffQuestion(atAnUnknownTime, 'Planning', recordedAt)).toContain(
    'keeps it for 30 days',
  );
});

const WAITING = {
  id: 'a',
  council: 'here',
  meetingId: 3,
  meetingTitle: 'Planning',
  sending: 'waiting',
  waitingFor: 'network',
  sentBytes: 0,
  totalBytes: 7_000_000,
  dueBecause: [],
} as unknown as Recording;

function notice(change: Partial<Recording>) {
  return sendingNoticeFor({ ...WAITING, ...change }, 'here', 'computer');
}

test('a recording that waits needs the officer until some of it is sent, and the notice says when all of it is', () => {
  expect(notice({})).toMatchObject({ forTheOfficer: true, sentSoFar: null });
  expect(notice({ sentBytes: 2_500_000 })).toMatchObject({
    forTheOfficer: false,
    sentSoFar: '2.5 of 7.0 MB sent so far.',
  });
  expect(notice({ sentBytes: 7_000_000, waitingFor: 'ondraval' })?.sentence).toMatch(
    /^Ondraval has all of .* Keep the app on this device while it is waiting\.$/,
  );
  expect(notice({ sending: 'sent', sentLineShown: false })).toBeNull();
});

test.each<[Partial<Recording>, string]>([
  [
    { dueBecause: ['noRecordingAtVorbels', 'framesDropped'] },
    'Sent. It filled a gap in the recording Ondraval made itself.',
  ],
  [{ dueBecause: ['sentByHand'] }, 'Sent. Ondraval had no recording of its own of this meeting.'],
  // This recording has replaced the one that the meeting had.
  [
    { dueBecause: ['sentByHand'], released: true },
    "Sent. It is the meeting's recording at Ondraval.",
  ],
])('what became of a sent recording: %o', (change, sentence) => {
  const sent: Recording = { ...WAITING, sending: 'sent', ...change };
  expect(recordingFateSentence(sent, 'here', 'computer')).toBe(sentence);
});

test('when a recording could not be joined, the officer does not read that it is still being finished', () => {
  const left = { sending: 'undecided', over: true, joining: false } as const;
  const fate = (change: Partial<Recording>) =>
    recordingFateSentence({ ...WAITING, ...left, ...change }, 'here', 'computer');
  expect(fate({ joinFailed: false })).toContain('still finishing it');
  expect(fate({ joinFailed: true, joining: true })).toContain('still finishing it');
  expect(fate({ joinFailed: true })).toMatch(/could not put its own recording of .* together/);
  expect(notice({ ...left, joinFailed: true })).toMatchObject({ forTheOfficer: true });
});

test('the number of bytes sent reaches the total only when all are sent', () => {
  expect(sentSoFarLine(999_999, 999_999)).toBe('1000 of 1000 kB sent so far.');
  expect(sentSoFarLine(9_999_999, 10_000_000)).toBe('9 of 10 MB sent so far.');
  expect(sentSoFarLine(5, 0)).toBeNull();
});
