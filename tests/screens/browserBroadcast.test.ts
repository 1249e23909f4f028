/** A meeting that a real browser broadcasts, from a microphone whose sound is known to the sample. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { COUNCIL, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { startScreens } from '../../testing/screens/screens.ts';
import { whatIsHeardIn, writeRisingSound } from '../../testing/sound/risingSound.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';

const CUT_OFF_FOR = 20_000;
const AWAY_FOR = 4000;
/** The next try to connect comes 28 seconds after the loss. */
const BACK_WITHIN = 30_000;
/** A page that is closed takes along what its recorder has yet to hand over: a chunk at most. */
const ONE_CHUNK_SECONDS = 1;
/** Long, for a computer that has more to do. */
const COMES_WITHIN = 30_000;

function press(page: Page, name: string): Promise<void> {
  return page.getByRole('button', { name, exact: true }).click();
}

async function openOnAir(page: Page): Promise<void> {
  await press(page, 'Broadcast');
  await page.getByRole('button', { name: 'Broadcast this meeting' }).first().click();
  await press(page, 'Broadcast from this browser anyway');
  await press(page, 'Go live');
  await press(page, 'Go live now');
  await page.getByText('On air', { exact: true }).waitFor();
}

/** Gives what each of the page's recorders has recorded so far, in their order. */
async function followTheRecorders(page: Page): Promise<Buffer[][]> {
  const given: Buffer[][] = [];
  await page.exposeFunction('recorderBegan', () => void given.push([]));
  await page.exposeFunction('recorderGave', (at: number, bytes: string) => {
    (given.at(-1) as Buffer[])[at] = Buffer.from(bytes, 'base64');
  });
  await page.addInitScript(`{
    const { start } = MediaRecorder.prototype;
    MediaRecorder.prototype.start = function (...options) {
      let pieces = 0;
      recorderBegan();
      this.addEventListener('dataavailable', async ({ data }) => {
        if (data.size === 0) return;
        const at = pieces++;
        recorderGave(at, (await data.bytes()).toBase64());
      });
      start.apply(this, options);
    };
  }`);
  return given;
}

function lengthByFfprobe(file: string): number {
  const asked = ['-show_entries', 'packet=pts_time,duration_time', '-of', 'csv=p=0'];
  const packets = execFileSync('ffprobe', ['-v', 'fatal', ...asked, file])
    .toString()
    .trim();
  const [at, length] = packets.split('\n').at(-1)?.split(',') ?? [];
  return Number(at) + Number(length);
}

test(
  'no sound is lost while the connection is, and a page loaded again carries the meeting on',
  { timeout: 180_000 },
  async () => {
    const hears = join(temporaryFolder(), 'rising.wav');
    writeRisingSound(hears);
    const screens = await startScreens({ hears });
    onTestFinished(screens.close);
    const { relay, vorbels } = screens.council;
    const page = await screens.open({ signedInAs: 1 });
    const given = await followTheRecorders(page);
    await page.reload();
    const questions: string[] = [];
    page.on('dialog', (question) => {
      questions.push(question.type());
      void question.accept();
    });
    const broadcast = () => relay.broadcasts[0];
    const chunksOf = (recorder: number) => broadcast()?.recorders.get(recorder)?.chunks ?? 0;
    const kept = async (): Promise<{ liveSince: number; recorder: number }> =>
      JSON.parse(await page.evaluate('sessionStorage.getItem("ondraval-browser-broadcast")'));

    await openOnAir(page);
    const { liveSince } = await kept();
    relay.unplug();
    await page.getByText('Not reaching Ondraval. Trying again.').waitFor();
    await page.waitForTimeout(CUT_OFF_FOR);
    relay.plugIn();
    await page.getByText('On air', { exact: true }).waitFor({ timeout: BACK_WITHIN });
    const liveForSeconds = () => (Date.now() - liveSince) / 1000;
    await until('the sound of the whole time', () => chunksOf(1) >= liveForSeconds(), COMES_WITHIN);
    const liveBeforeTheReload = liveForSeconds();

    await page.reload();
    await until('the second recorder', () => chunksOf(2) > 1, COMES_WITHIN);
    expect(await kept()).toMatchObject({ recorder: 2, liveSince });

    relay.unplug();
    await page.reload();
    await page.getByText('Not reaching Ondraval. Trying again.').waitFor();
    await page.waitForTimeout(AWAY_FOR);
    relay.plugIn();
    await page.getByText('On air', { exact: true }).waitFor({ timeout: BACK_WITHIN });
    await until('the sound of that time', () => chunksOf(3) >= AWAY_FOR / 1000, COMES_WITHIN);
    await press(page, 'Pause');
    await page.getByText('Paused. Nothing from the room is being sent.').waitFor();
    await until('the pause at the relay', () => broadcast()?.isPaused === true, COMES_WITHIN);

    // Without vorbels nobody is let in: once it answers, the meeting goes on by itself.
    vorbels.script('GET /auth/session', { answer: { status: 503 } });
    await page.reload();
    await page.getByText('Ondraval is not available').waitFor();
    vorbels.script('GET /auth/session', null);
    await until('the fourth recorder', () => chunksOf(4) > 0, COMES_WITHIN);
    expect(broadcast()).toMatchObject({ isLive: true, isPaused: true });
    expect(questions).toEqual(['beforeunload', 'beforeunload', 'beforeunload']);
    // The recording goes on with another microphone.
    await page.getByText('Fake Audio Input 1').click();
    await press(page, 'Use this microphone');
    await page.getByText('Sound is coming from: Fake Audio Input 1').waitFor();
    await press(page, 'Resume');
    const chunksBefore = chunksOf(4);
    await until('some more sound', () => chunksOf(4) > chunksBefore + 1, COMES_WITHIN);
    await press(page, 'Stop the broadcast');
    await press(page, 'Stop now');
    await page.getByText('Ondraval has the sound this browser sent, up to the stop.').waitFor();

    const ferncombe = councilIn(screens.council.store, COUNCIL);
    await until('the recording', () => ferncombe.recordings.has(MEETING_DUE_NOW), COMES_WITHIN);

    const recorded = [...(broadcast()?.recorders.values() ?? [])].map(({ file, chunks }, at) => {
      // Both ends must hold the same bytes. Only what was on its way as the page was loaded again
      // may differ.
      const pieces = given[at] ?? [];
      expect(Math.abs(pieces.length - chunks)).toBeLessThanOrEqual(at === 2 ? 0 : 2);
      const [gave, kept] = [Buffer.concat(pieces), readFileSync(file)];
      const both = Math.min(gave.length, kept.length);
      expect(kept.subarray(0, both).equals(gave.subarray(0, both))).toBe(true);
      const heard = whatIsHeardIn(file);
      expect(Math.abs(heard.lostSeconds)).toBeLessThan(ONE_CHUNK_SECONDS / 2);
      // A lost chunk would show here too. A busy browser can stamp a packet or two late.
      expect(Math.abs(heard.seconds - lengthByFfprobe(file))).toBeLessThan(ONE_CHUNK_SECONDS / 2);
      // A busy computer makes chunks of uneven length.
      expect(Math.abs(heard.seconds - chunks * ONE_CHUNK_SECONDS)).toBeLessThan(2);
      return heard;
    });
    expect(recorded).toHaveLength(4);
    const [first, , , last] = recorded;
    const missing = liveBeforeTheReload - (first?.heardSeconds ?? 0);
    expect(missing).toBeGreaterThan(-0.5);
    // The clock is read at any moment between two chunks, and a busy computer brings them late.
    expect(missing).toBeLessThan(ONE_CHUNK_SECONDS + 0.5);
    // Nothing of the pause was sent.
    expect(last?.silentAtFirstSeconds).toBeGreaterThan(0.9);
    expect(last?.heardSeconds).toBeGreaterThan(0.9);
  },
);
