/*
 * Checks how H.264 picture messages are read and mended, and then how a video sender orders, times
 * and drops them. The messages are a few bytes built by hand, and startSender collects what would
 * be written and logged. Nothing is written until a test calls writeAll, so the tests decide how
 * far the connection falls behind.
 */
import { expect, test } from 'vitest';
import { createVideoSender } from './videoSender.ts';
import {
  carriesParameterSets,
  isKeyframe,
  nalTypesIn,
  parameterSetsOf,
  withParameterSets,
} from './videoMessages.ts';

/**
 * The spaces are there for the reader and must go first, as Buffer stops reading hex at the first
 * character that is not a hex digit.
 */
const bytesOf = (text: string) => Uint8Array.from(Buffer.from(text.replaceAll(' ', ''), 'hex'));

/** Lengths of two bytes, one SPS and one PPS. */
const HEADER = bytesOf('17 00 000000  01 640028 fd e1 0002 67aa 01 0001 68');
const KEYFRAME = bytesOf('17 01 000000  0002 65bb');
const FRAME = bytesOf('27 01 000000  0001 41');

test('a keyframe gets the parameter sets that it lacks', () => {
  const sets = parameterSetsOf(HEADER);
  if (sets === null) throw new Error('the header was not read');
  expect(sets).toEqual({ lengthBytes: 2, sps: [bytesOf('67aa')], pps: [bytesOf('68')] });
  const whole = withParameterSets(KEYFRAME, sets);
  expect(Uint8Array.from(whole)).toEqual(bytesOf('17 01 000000  0002 67aa  0001 68  0002 65bb'));
  // A unit's type is the low five bits of its first byte: 67, 68 and 65 give 7, 8 and 5.
  expect(nalTypesIn(whole, 2)).toEqual([7, 8, 5]);
  expect(carriesParameterSets(whole, 2)).toBe(true);
  // The very same array comes back when there is nothing to add, so a caller must not count on a
  // copy.
  expect(withParameterSets(whole, sets)).toBe(whole);
  expect(withParameterSets(FRAME, sets)).toBe(FRAME);
});

test('what is cut short is not read', () => {
  for (let length = 0; length < HEADER.length; length += 1) {
    expect(parameterSetsOf(HEADER.subarray(0, length))).toBeNull();
  }
  // The length still says two bytes, but only one is left.
  expect(nalTypesIn(KEYFRAME.subarray(0, -1), 2)).toBeNull();
  expect(nalTypesIn(bytesOf('17 01 000000 0000'), 2)).toBeNull();
  expect(isKeyframe(bytesOf('17 01'))).toBe(false);
});

function startSender() {
  const written: [number, Uint8Array][] = [];
  const lines: string[] = [];
  const sender = createVideoSender({
    firstFrameMilliseconds: 0,
    firstSoundMilliseconds: () => 1000,
    writeVideo: (timestamp, body) => void written.push([timestamp, body]),
    log: (line) => void lines.push(line),
  });
  const give = (body: Uint8Array, atMilliseconds: number) =>
    sender.give({ body, atMilliseconds }, true);
  const writeAll = () => {
    while (sender.waiting() > 0) sender.writeOne();
    // Empties the list as it hands it over, so each call shows only what was written since the
    // last.
    return written.splice(0);
  };
  return { sender, give, writeAll, lines };
}

test('the picture begins at a keyframe, its header in front, in time with the sound', () => {
  const { sender, give, writeAll } = startSender();
  sender.give({ body: HEADER, atMilliseconds: 0 }, false);
  sender.give({ body: KEYFRAME, atMilliseconds: 900 }, false);
  sender.accepted();
  expect(writeAll()).toEqual([[0, HEADER]]);
  give(FRAME, 1001);
  give(KEYFRAME, 1040.4);
  // Its own time would be 1030 - 1000 = 30, behind the keyframe's 40. It is written at 40, so time
  // does not run backwards.
  give(FRAME, 1030);
  // A new header waits for the next keyframe.
  give(HEADER, 1050);
  give(FRAME, 1060);
  give(KEYFRAME, 1080);
  expect(writeAll()).toEqual([
    [40, KEYFRAME],
    [40, FRAME],
    [80, HEADER],
    [80, KEYFRAME],
  ]);
  expect(sender.counts()).toEqual({ framesSent: 3, framesNotSent: 2, headersSent: 2 });
});

test('a picture that falls behind starts again at the next keyframe', () => {
  const { sender, give, writeAll, lines } = startSender();
  give(HEADER, 1000);
  give(KEYFRAME, 1000);
  give(FRAME, 3000);
  expect(sender.waiting()).toBe(3);
  // The waiting picture now spans 2001 ms, one more than was allowed above, and all of it goes.
  // The header is dropped too but not counted among the 3 frames.
  give(FRAME, 3001);
  expect(sender.waiting()).toBe(0);
  expect(lines).toEqual([
    'the connection is behind: 3 picture frames were left out, and the picture starts again at the next keyframe',
  ]);
  give(FRAME, 3010);
  give(KEYFRAME, 3020);
  // The header is written again before the keyframe, although it was given only once and dropped
  // with the rest.
  expect(writeAll()).toEqual([
    [2020, HEADER],
    [2020, KEYFRAME],
  ]);
  give(KEYFRAME, 3030);
  // These frames span only 1 ms, so it is their number that empties the queue here, not the time
  // they cover.
  for (let frames = 0; frames < 120; frames += 1) give(FRAME, 3031);
  expect(sender.waiting()).toBe(0);
  expect(lines).toHaveLength(2);
});
