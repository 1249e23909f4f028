import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../protocol/captureProtocol.ts';
import { stopAsAnswered } from './deviceCapture.ts';

const QUESTION = { because: 'slept', lostAtClock: 1000, backAtClock: 2000 } as const;

test.each([
  ['keep what is unconfirmed, with a question open', QUESTION, 2000, false, true],
  ['leave it out', QUESTION, 2000, true, false],
  ['keep it, with no question open', null, 2000, false, false],
  ['stop, with nothing unconfirmed', QUESTION, 0, false, false],
])('to %s', async (_what, answerWanted, unconfirmedSince, leaveOut, isToldFirst) => {
  const asked: string[] = [];
  const capture = {
    stillGoingOn: async () => void asked.push('stillGoingOn'),
    stop: async () => void asked.push('stop'),
  };
  const status = { ...NOT_CAPTURING, answerWanted, unconfirmedSince };
  await stopAsAnswered(capture, status, leaveOut, 'broadcastPage');
  expect(asked).toEqual(isToldFirst ? ['stillGoingOn', 'stop'] : ['stop']);
});
