import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { standInFfmpeg } from '../../../testing/processes/standInFfmpeg.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { until } from '../../../testing/until.ts';
import { createInputLister } from './inputLister.ts';

const LISTED_WITHIN_MILLISECONDS = 5000;

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}

function begin(platform: string) {
  const said: string[] = [];
  const timers = createHandTimers();
  const lister = createInputLister(
    platform,
    (line) => void said.push(line),
    LISTED_WITHIN_MILLISECONDS,
    () => 0,
    timers,
  );
  return { lister, said, timers };
}

test('a listing is logged whole once, and again when an input comes or goes', async () => {
  const { lister, said } = begin('win32');
  // Each run writes another address, as each ffmpeg does.
  const ffmpeg = standInFfmpeg(`
    [ "$*" = '-hide_banner -f dshow -list_devices true -i dummy' ] || exit 2
    printf '[dshow @ 0000%08x] "Réunion" (audio)\\n' $$ >&2
    [ -e "$0.more" ] && echo '[dshow @ 00000000] "a:b" (audio)' >&2
    exit 1`);
  const first = { name: 'Réunion', whyItCannotBeChosen: null };
  expect(await lister.list(ffmpeg)).toEqual({ inputs: [first], why: '' });
  await lister.list(ffmpeg);
  writeFileSync(`${ffmpeg}.more`, '');
  await lister.list(ffmpeg);
  expect(said).toEqual([
    expect.stringMatching(
      /^ffmpeg's own list of inputs, as it wrote it:\n\[dshow @ [0-9a-f]{12}\] "Réunion" \(audio\)\n$/,
    ),
    'inputs read from it: "Réunion"',
    'that listing took 0 ms',
    'ffmpeg listed 1 inputs in 0 ms, as in the listing last logged',
    expect.stringContaining('"a:b"'),
    'inputs read from it: "Réunion", ' +
      '"a:b" (cannot be chosen: ffmpeg would cut the name at its colon)',
    'that listing took 0 ms',
  ]);
});

test('the time that a newer Mac puts before a listing makes it no other', async () => {
  const { lister, said } = begin('darwin');
  const ffmpeg = standInFfmpeg(`
    echo "2025-07-21 15:14:27.$$ ffmpeg[$$:1234567] WARNING: Add a key to your Info.plist" >&2
    echo '[AVFoundation @ 0x1] AVFoundation audio devices:' >&2`);
  await lister.list(ffmpeg);
  await lister.list(ffmpeg);
  expect(said.at(-1)).toBe('ffmpeg listed 0 inputs in 0 ms, as in the listing last logged');
});

test('a listing that hangs is killed, and the one before it stays in force', async () => {
  const { lister, said, timers } = begin('darwin');
  const good = standInFfmpeg('echo "[AVFoundation @ 0x1] AVFoundation audio devices:" >&2');
  await lister.list(good);
  const processFile = join(temporaryFolder(), 'process');
  const hanging = standInFfmpeg(`trap '' TERM; echo $$ > ${processFile}; exec sleep 60`);
  const why = 'ffmpeg did not list them within 5000 ms, and was ended';
  const listing = lister.list(hanging);
  await until('its process', () => existsSync(processFile) && readFileSync(processFile).length > 1);
  timers.pass(LISTED_WITHIN_MILLISECONDS);
  expect(await listing).toEqual({ inputs: null, why });
  expect(said.at(-1)).toBe(`the inputs could not be listed, in 0 ms: ${why}`);
  expect(lister.newestGood()).toEqual([]);
  const processId = Number(readFileSync(processFile, 'utf8'));
  await until('its end', () => !isRunning(processId));
});

test.each([
  { how: 'killed between two names', ends: 'kill -KILL $$' },
  { how: 'ended within a name', ends: 'printf "[AVFoundation @ 0x1] [1] De" >&2; exit 1' },
])(
  'a listing that is $how is none: the microphone in use is not taken for unplugged',
  async ({ ends }) => {
    const { lister } = begin('darwin');
    const begun = `
    echo '[AVFoundation @ 0x1] AVFoundation audio devices:' >&2
    echo '[AVFoundation @ 0x1] [0] Room' >&2`;
    const { inputs } = await lister.list(standInFfmpeg(begun));
    expect(inputs).toHaveLength(1);
    for (const cutOff of [standInFfmpeg(begun, ends), standInFfmpeg('exit 1')]) {
      const why = 'the inputs could not be listed: ffmpeg ended before it had listed them';
      expect(await lister.list(cutOff)).toEqual({ inputs: null, why });
    }
    expect(lister.newestGood()).toEqual(inputs);
  },
);

test('no ffmpeg, a flood of text and a system without inputs are failures in words', async () => {
  const missing = await begin('darwin').lister.list('/no/such/ffmpeg');
  expect(missing.why).toMatch(/^the inputs could not be listed: .*ENOENT/);
  const flood = await begin('darwin').lister.list(standInFfmpeg('exec yes >&2'));
  expect(flood.why).toBe('the inputs could not be listed: ffmpeg wrote more than 65536 bytes');
  expect(await begin('linux').lister.list('/no/such/ffmpeg')).toEqual({
    inputs: null,
    why: 'inputs can be read only on a Mac or on Windows, and this is linux',
  });
});
