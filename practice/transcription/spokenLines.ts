/** What is said at every practice meeting. */
import type { TranscriptLine } from '../council/store.ts';

/** Who says what, in the order of their turns; speakers are counted from 0. */
const SAID: readonly [speaker: number, text: string][] = [
  [0, 'Thank you, everyone. The second item is Market Square, and what the survey said about it.'],
  [0, 'Helen ran the survey over the summer, so I will ask her to take us through it.'],
  [
    1,
    'We had 412 answers. Two thirds asked for more seats and some shade, and almost as many for the market to stay open on Saturday afternoons.',
  ],
  [
    1,
    'The traders were split. The food stalls would like later hours, and the flower stall would rather keep to the mornings.',
  ],
  [2, 'Did anybody ask about the loading bay? It is the first thing people raise with me.'],
  [1, 'They did. Forty people wrote about it, and most want it moved to Mill Lane.'],
  [0, 'That brings us to the two drawings on the wall behind you.'],
  [3, 'Can I ask what happens to the bus stop in the second one?'],
  [4, 'It moves across the road, next to the Corn Exchange, and gets a shelter.'],
  [2, 'Then I am content with the second drawing.'],
];
/**
 * Ends up as the text both of a broadcast that is over and of a transcribed recording.
 */
export const SUMMARY =
  'The meeting heard what the survey said about Market Square, and chose a drawing.';

const SECONDS_A_LINE = 12;

/** The lines that begin between the two seconds. */
export function linesSaid(fromSecond: number, toSecond: number): TranscriptLine[] {
  // Both ends are rounded up, so a line that begins exactly at `fromSecond` is in and one at
  // `toSecond` is out. Calls that follow on from each other therefore neither repeat nor miss a
  // line: 0 to 30 gives the lines at 0, 12 and 24, and 30 to 40 gives the one at 36.
  const first = Math.ceil(fromSecond / SECONDS_A_LINE);
  // An end before the beginning gives no lines, where the length would otherwise be negative.
  const end = Math.max(first, Math.ceil(toSecond / SECONDS_A_LINE));
  return Array.from({ length: end - first }, (_, at) => {
    const seq = first + at;
    const [speaker, text] = SAID[seq % SAID.length] ?? [0, ''];
    return { seq, start: seq * SECONDS_A_LINE, speaker, text, corrected: false };
  });
}
