import { expect, test } from 'vitest';
import { whyEachInputCannotBeChosen, type SystemWithInputs } from './inputNames.ts';
import { readSoundInputs } from './soundInputs.ts';

const namesIn = (platform: SystemWithInputs, listing: string) =>
  readSoundInputs(platform, listing).inputs.map((input) => input.name);

test("a Mac's listing gives its microphones and no camera", () => {
  const listing = `[AVFoundation indev @ 0x7f9c] [0] Before any heading
[AVFoundation indev @ 0x7f9c] AVFoundation video devices:
[AVFoundation indev @ 0x7f9c] [0] FaceTime HD Camera
[AVFoundation indev @ 0x7f9c] AVFoundation audio devices:
[AVFoundation indev @ 0x7f9c] [0] MacBook Pro Microphone
[AVFoundation indev @ 0x7f9c] [10] Réunion [USB] 2 
[0] Not ffmpeg's own line
: Input/output error
`;
  expect(namesIn('darwin', listing)).toEqual(['MacBook Pro Microphone', 'Réunion [USB] 2 ']);
});

test('a name with a line separator still counts against the name that it begins with', () => {
  const mac = `[AVFoundation @ 0x1] AVFoundation audio devices:
[AVFoundation @ 0x1] [0] Desk
[AVFoundation @ 0x1] [1] Desk\u2028left`;
  const reasons = readSoundInputs('darwin', mac).inputs.map((input) => input.whyItCannotBeChosen);
  expect(reasons).toEqual([expect.stringContaining('"Desk\u2028left" does'), null]);
  expect(namesIn('win32', '[dshow @ 0x1] "Desk\u2028left" (audio)')).toEqual(['Desk\u2028left']);
});

test.each([
  {
    version: 'a newer',
    listing: `[dshow @ 000001c2] "HD Webcam" (video)
[dshow @ 000001c2]   Alternative name "@device_pnp_\\\\?\\usb#vid_04f2"
[in#0 @ 000001c2] "Microphone (Array (R))" (audio)
[in#0 @ 000001c2]   Alternative name "@device_cm_{33D9A762}\\wave (audio)"
[dshow @ 000001c2] "The "good" one" (video, audio)
[dshow @ 000001c2] "Virtual" (none)
dummy: Immediate exit requested
`,
  },
  {
    version: 'an older',
    listing: `[dshow @ 000001c2] DirectShow video devices (some may be both video and audio devices)
[dshow @ 000001c2]  "HD Webcam"
[dshow @ 000001c2]     Alternative name "@device_pnp_\\\\?\\usb#vid_04f2"
[dshow @ 000001c2] DirectShow audio devices
[dshow @ 000001c2]  "Microphone (Array (R))"
[dshow @ 000001c2]     Alternative name "@device_cm_{33D9A762}\\wave"
[dshow @ 000001c2]  "The "good" one"
dummy: Immediate exit requested
`,
  },
])("$version ffmpeg's listing on Windows gives its microphones", ({ listing }) => {
  const names = ['Microphone (Array (R))', 'The "good" one'];
  expect(namesIn('win32', listing.replaceAll('\n', '\r\n'))).toEqual(names);
});

/**
 * Each name with words of the reason why a Mac and Windows refuse it, or null where it may be
 * chosen.
 */
const NAMES: [name: string, mac: string | null, windows: string | null][] = [
  ['', 'it has no name', 'it has no name'],
  ['Desk: left', 'cut the name at its colon', 'cut the name at its colon'],
  ['2nd Microphone', 'the number at the start', null],
  [' -1 Mic', 'the number at the start', null],
  ['defaultMic', `any name that begins "default"`, null],
  ['Default Mic', null, null],
  ['none of these', `begins "none"`, null],
  ['USB Mic', '"USB Mic 2" does', null],
  ['USB Mic 2', null, null],
  ['Twin', 'another input has the same name', 'another input has the same name'],
  ['Twin', 'another input has the same name', 'another input has the same name'],
  ['usb mic', null, null],
];

test.each([
  ['darwin', 1],
  ['win32', 2],
] as const)('a name that could open another microphone is refused: %s', (platform, column) => {
  const reasons = whyEachInputCannotBeChosen(
    platform,
    NAMES.map(([name]) => name),
  );
  for (const [place, names] of NAMES.entries()) {
    const words = names[column];
    if (words === null) expect(reasons[place], names[0]).toBe(null);
    else expect(reasons[place], names[0]).toContain(words);
  }
});
