/*
 * Runs the host against a pretended computer whose inputs a test plugs, unplugs, or fails to list,
 * and checks which input is read and which warning the officer sees. The bench puts its own
 * listing in the host's parts and keeps the choice in a real file in the run folder. Listings and
 * failures take effect asynchronously, so tests wait with settled before they look. How many ticks
 * a test lets pass matters, since the inputs are listed again every 15 ticks.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { MEETING_TO_PREPARE, createHostBench } from '../../../../testing/benches/hostBench.ts';
import {
  INPUT_CHOICE_FILE_NAME,
  MESSAGE_INPUTS_NOT_READ,
  MESSAGE_NO_INPUT,
} from '../../inputs/inputChoice.ts';
import type { CaptureHostParts, InputsListed } from '../captureHostParts.ts';

const MIXER = { name: 'Mixer', whyItCannotBeChosen: null };
const WEBCAM = { name: 'Webcam', whyItCannotBeChosen: null };
/**
 * Given to the failing reader as its error text; on win32 the host answers it with the warning
 * 'microphoneBlocked'.
 */
const WINDOWS_KEEPS_IT = '[dshow @ 1] Could not find output pin from audio only capture device.';

/** Waits until a listing, a failure or sound has had its effect. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

/** A computer whose inputs are plugged and unplugged by `plugged`. */
function createInputsBench(given: Partial<CaptureHostParts> = {}, kept: string | null = 'Mixer') {
  // Tests change this object while the host runs, and the next listing shows the change.
  const computer = {
    plugged: [MIXER, WEBCAM],
    /** When set, listings wait for it. */
    listing: null as Promise<InputsListed> | null,
    listings: 0,
  };
  // The setting is empty by default, so the kept choice decides. A test's own parts are spread
  // last and win over these.
  const bench = createHostBench({
    chooseTheSource: async () => ({ setting: null, whyTheSettingCannotChoose: null }),
    async listTheInputs() {
      // Counted as the listing is asked for, so one that is still waiting is counted too.
      computer.listings += 1;
      return computer.listing ?? { inputs: computer.plugged, why: '' };
    },
    ...given,
  });
  const choiceFile = join(bench.runFolder, INPUT_CHOICE_FILE_NAME);
  // Written before any broadcast is prepared. With null no file is made, as on a computer where
  // nobody has chosen yet.
  if (kept !== null) writeFileSync(choiceFile, JSON.stringify({ name: kept }));
  return Object.assign(bench, {
    computer,
    keptChoice: () => readFileSync(choiceFile, 'utf8'),
    read: () =>
      bench.programs.sourcesRead.map((source) => (source.kind === 'input' ? source.name : 'tone')),
    /** Ticks in which the reader gives sound, as one that gives none is given up. */
    async hear(ticks: number): Promise<void> {
      // Each round gives sound, lets it arrive and only then ticks. Ticks without sound would make
      // the host give the reader up.
      for (let tick = 0; tick < ticks; tick += 1) {
        bench.programs.readFrames(47);
        await settled();
        bench.tick();
      }
      await settled();
    },
    // Gives 0 for a name that isn't listed, the same number that the status uses for no input.
    idOf: (name: string) =>
      bench.host.status().inputs.find((input) => input.name === name)?.id ?? 0,
  });
}

const NAMED_TWICE = { name: 'Mixer', whyItCannotBeChosen: 'another input has the same name' };

// Each row gives the name kept, what is plugged in, what should be read and the warnings. An input
// is picked without a choice only when it is the sole one.
test.each<[string, string | null, (typeof MIXER)[], string[], string[] | string]>([
  ['the input kept', 'Webcam', [MIXER, WEBCAM], ['Webcam'], []],
  ['the only one, which is kept from now on', null, [WEBCAM], ['Webcam'], []],
  ['nothing, with several and none chosen', null, [MIXER, WEBCAM], [], ['noInputChosen']],
  ['nothing, with the one chosen unplugged', 'Mixer', [WEBCAM], [], ['inputUnplugged']],
])('a broadcast begins by reading %s', async (_what, kept, plugged, read, warnings) => {
  const bench = createInputsBench({}, kept);
  bench.computer.plugged = plugged;
  await bench.prepare();
  expect(bench.read()).toEqual(read);
  const { inputs, inputChosen, inputInUse, ...status } = bench.host.status();
  expect(status.warnings).toEqual(warnings);
  const [name] = read;
  // When nothing is read, name is undefined, and no listed input may match inputInUse either.
  expect(inputs.find(({ id }) => id === inputInUse)?.name).toBe(name);
  if (name !== undefined) {
    expect(inputChosen).toBe(inputInUse);
    // The file is written in the background, so it is polled. In the second row it didn't exist
    // before, which shows that the sole input is kept.
    await expect.poll(bench.keptChoice).toBe(JSON.stringify({ name }));
  }
});

test('a start is refused for want of any input, or of a list of them', async () => {
  const bench = createInputsBench({}, null);
  bench.computer.plugged = [];
  expect(await bench.host.prepare(MEETING_TO_PREPARE)).toMatchObject({ message: MESSAGE_NO_INPUT });
  // A failed listing gives null, not an empty list, and gets another sentence: the inputs are
  // unknown, not absent.
  bench.computer.listing = Promise.resolve({ inputs: null, why: 'no ffmpeg' });
  expect(await bench.host.recordOnly('abc')).toMatchObject({ message: MESSAGE_INPUTS_NOT_READ });
});

test('a name in the setting that cannot choose an input is never replaced by another input', async () => {
  const bench = createInputsBench({
    // Mixer is both kept and plugged in here, yet it isn't read: a setting that can't choose
    // doesn't fall back on the kept choice.
    chooseTheSource: async () => ({ setting: '0', whyTheSettingCannotChoose: 'it is a place' }),
  });
  await bench.prepare();
  expect([bench.read(), bench.host.status().warnings]).toEqual([[], ['inputUnplugged']]);
  // The officer's own choice still works after such a setting.
  bench.host.chooseInput(bench.idOf('Webcam'));
  expect(bench.read()).toEqual(['Webcam']);
});

test('an input unplugged in a meeting is read again once it is back, and no other in its place', async () => {
  const bench = createInputsBench();
  await bench.goLive();
  await bench.record(1);
  bench.computer.plugged = [WEBCAM];
  // Fifteen ticks are enough for one more listing, which no longer shows Mixer. Webcam is there
  // but must not be read instead.
  await bench.hear(15);
  expect(bench.host.status()).toMatchObject({
    inputChosen: 0,
    inputInUse: 0,
    warnings: ['inputUnplugged'],
  });
  bench.computer.plugged = [WEBCAM, MIXER];
  await bench.hear(15);
  // Mixer stands twice because its reader was started a second time; Webcam was never started.
  expect(bench.read()).toEqual(['Mixer', 'Mixer']);
  expect(bench.host.status()).toMatchObject({ inputInUse: bench.idOf('Mixer'), warnings: [] });
});

test('an input whose name has come to mean two goes on being read, and is not started again', async () => {
  const bench = createInputsBench();
  await bench.prepare();
  // Two inputs now share the name Mixer, and neither can be chosen by it any more.
  bench.computer.plugged = [NAMED_TWICE, NAMED_TWICE, WEBCAM] as (typeof MIXER)[];
  await bench.hear(15);
  const mixer = bench.idOf('Mixer');
  expect(bench.host.status()).toMatchObject({ inputInUse: mixer, inputChosen: mixer });
  // Choosing the input that is being read must leave its reader running: a new one could not be
  // started by a name that means two.
  bench.host.chooseInput(mixer);
  expect(bench.said('held while it is listed')).toBe(true);

  bench.programs.failTheReader();
  await settled();
  // Once the reader has failed, the doubtful name keeps it from being started again, so Mixer is
  // read only once.
  expect(bench.read()).toEqual(['Mixer']);
  expect(bench.host.status().warnings).toEqual(['inputUnplugged']);
});

test('a reader that failed is started again only on a listing made since', async () => {
  const bench = createInputsBench();
  await bench.prepare();
  const { computer } = bench;

  // A listing that was under way as the reader failed may show what is no longer there.
  const early = Promise.withResolvers<InputsListed>();
  // The listing due at the fifteenth tick now hangs until early is resolved, and the reader fails
  // while it is under way.
  computer.listing = early.promise;
  await bench.hear(15);
  bench.programs.failTheReader();
  await settled();
  expect(computer.listings).toBe(2);
  computer.listing = null;
  computer.plugged = [WEBCAM];
  // The old listing still shows Mixer, though it is already unplugged. The host must not start the
  // reader on it, but make a third listing, which shows only Webcam.
  early.resolve({ inputs: [MIXER, WEBCAM], why: '' });
  await settled();
  expect([computer.listings, bench.read()]).toEqual([3, ['Mixer']]);
  expect(bench.host.status().warnings).toEqual(['inputUnplugged']);
});

test('the second failure in a row waits a tick, whatever is listed meanwhile', async () => {
  const bench = createInputsBench();
  await bench.prepare();
  // One tick short of the next regular listing, so the second listing below comes from the failure
  // and not from the ticks.
  await bench.hear(14);
  bench.programs.failTheReader();
  await settled();
  expect(bench.read()).toHaveLength(2);
  bench.programs.failTheReader();
  await settled();
  // The first failure was followed at once by a listing and a new reader. The second brings
  // neither until a tick has passed.
  expect([bench.computer.listings, bench.read().length]).toEqual([2, 2]);
  expect(bench.host.status().inputInUse).toBe(0);

  // In this tick the wait is over, and the inputs are also due to be listed.
  bench.tick();
  await settled();
  // Two reasons to list fall in this one tick, yet only one listing is made and one reader
  // started.
  expect([bench.computer.listings, bench.read().length]).toEqual([3, 3]);
  expect(bench.host.status().inputInUse).toBe(bench.idOf('Mixer'));
});

test('a choice made on an old listing waits for a new one, and the old input is no longer read', async () => {
  const bench = createInputsBench();
  await bench.goLive();
  await bench.record(1);
  const failed = Promise.resolve({ inputs: null, why: 'ffmpeg did not list them' });
  // From here each listing fails, so the list that the officer chooses from is an old one.
  bench.computer.listing = failed;
  await bench.hear(21);
  bench.host.chooseInput(bench.idOf('Webcam'));
  // The choice shows at once, but nothing is in use: Mixer is given up before Webcam is known to
  // be there.
  expect(bench.host.status()).toMatchObject({ inputInUse: 0, inputChosen: bench.idOf('Webcam') });
  await settled();
  expect(bench.said('the listing made since the officer chose could not be made')).toBe(true);
  expect([bench.read().includes('Webcam'), bench.host.status().warnings]).toEqual([
    false,
    ['silenced'],
  ]);

  bench.computer.listing = null;
  // With the 21 before, these make 30 ticks, so another regular listing is due, and this time it
  // succeeds.
  bench.tick(9);
  await settled();
  expect(bench.read().at(-1)).toBe('Webcam');
  expect(bench.host.status().warnings).toEqual([]);
});

test('choosing what is read already, or what is not there, changes nothing and is answered all the same', async () => {
  const bench = createInputsBench();
  await bench.prepare();
  // Stands for no input, the one already read, and an id that nobody has. All are answered with
  // ok, and the reads below show that no reader was started.
  for (const input of [0, bench.idOf('Mixer'), 99]) {
    expect(bench.host.chooseInput(input)).toMatchObject({
      ok: true,
      status: { phase: 'prepared' },
    });
  }
  expect(bench.read()).toEqual(['Mixer']);
  bench.host.chooseInput(bench.idOf('Webcam'));
  expect(bench.read()).toEqual(['Mixer', 'Webcam']);
  await expect.poll(bench.keptChoice).toBe('{"name":"Webcam"}');
});

test('Windows is taken to keep the microphone until sound comes through a whole tick', async () => {
  const bench = createInputsBench({ platform: 'win32' });
  await bench.goLive();
  bench.programs.failTheReader(WINDOWS_KEEPS_IT);
  await settled();
  expect(bench.host.status()).toMatchObject({ inputInUse: 0, warnings: ['microphoneBlocked'] });
  // One input that is started again isn't proof enough: the warning goes only after a tick in
  // which sound came through.
  await bench.record(1);
  bench.tick();
  expect(bench.host.status()).toMatchObject({ inputInUse: bench.idOf('Mixer'), warnings: [] });
});
