/*
 * Runs the capture process as if on a Mac, with a shell script in place of ffmpeg that takes its
 * list of inputs from a file. Two processes follow each other over the same run folder: the first
 * is killed while it records from the chosen input, and the second carries its recording on.
 * Rewriting the file plugs inputs in or out.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { FFMPEG } from '../../testing/sound/decodedSound.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { startCapture, startServers } from './captureUnderTest.ts';

const ON_A_MAC = join(import.meta.dirname, 'captureOnAMac.ts');

/** An ffmpeg for which the lines of a file beside it are the Mac's inputs, each with a hum of its own. */
const FFMPEG_WITH_INPUTS = `#!/bin/sh
inputs="$(dirname "$0")/inputs"
device='[AVFoundation indev @ 0x1]'
case "$*" in
  *list_devices*)
    echo "$device AVFoundation audio devices:" >&2
    awk -v device="$device" '{ print device " [" NR - 1 "] " $0 }' "$inputs" >&2
    exit 1 ;;
  *avfoundation*)
    name=$(echo "$*" | sed 's/.* -i :\\(.*\\) -ac .*/\\1/')
    grep -qx "$name" "$inputs" || exit 1
    exec "${FFMPEG}" -loglevel warning -nostdin -re -f lavfi -i sine=440 \\
      -ac 1 -ar 48000 -f s16le -flush_packets 1 pipe:1 ;;
  *) exec "${FFMPEG}" "$@" ;;
esac
`;

test('the input that the officer chooses is read, read again by the next process, and missed', async () => {
  const runFolder = temporaryFolder();
  const ffmpeg = join(runFolder, 'ffmpeg');
  writeFileSync(ffmpeg, FFMPEG_WITH_INPUTS, { mode: 0o755 });
  // Replaces the whole list, so an input that is not named again is gone. The script looks for the
  // file in its own folder, hence the run folder for both.
  const plugIn = (...names: string[]) =>
    writeFileSync(join(runFolder, 'inputs'), names.map((name) => `${name}\n`).join(''));
  plugIn('Room Microphone', 'Desk USB');
  const environment = { ONDRAVAL_INPUT: '', ONDRAVAL_FFMPEG: ffmpeg };
  const { meeting } = await startServers();

  const first = await startCapture(runFolder, environment, ON_A_MAC);
  await first.goesLive(meeting);
  await first.shows({ inputInUse: 0, warnings: ['noInputChosen'] });
  const desk = first.status().inputs.find(({ name }) => name === 'Desk USB')?.id ?? 0;
  expect(await first.ask({ call: 'chooseInput', input: desk })).toMatchObject({
    ok: true,
    status: { inputChosen: desk, inputInUse: desk, warnings: [] },
  });
  // There must be a recording before the kill, and its id is what the second process is asked to
  // resume.
  await first.records(1);
  const { id } = await first.recording();
  first.signal('SIGKILL');
  await first.close();

  const second = await startCapture(runFolder, environment, ON_A_MAC);
  const { vorbelsAddress, publishAddress, publishUser, publishPassword } = meeting;
  await second.does({ call: 'resume', recording: id, vorbelsAddress });
  expect(second.status()).toMatchObject({ phase: 'resuming', answerWanted: null });
  const to = { publishAddress, publishUser, publishPassword };
  await second.does({ call: 'connect', to });
  await second.shows({ phase: 'live', link: 'connected', warnings: [] });
  const { inputs, inputInUse } = second.status();
  // Compared by name, as the number was given by the first process and need not hold in the
  // second.
  expect(inputs.find((input) => input.id === inputInUse)?.name).toBe('Desk USB');

  plugIn('Room Microphone');
  const { programs } = JSON.parse(readFileSync(join(runFolder, 'running.json'), 'utf8'));
  // The script reads the list only as it starts, so a hum that is running would outlast the
  // unplugging. Once this program is killed, starting it again for the missing name exits with 1.
  process.kill(programs.at(-1).pid, 'SIGKILL');
  await second.shows({ phase: 'live', inputInUse: 0, warnings: ['inputUnplugged'] });
  await second.stops();
});
