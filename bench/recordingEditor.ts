/**
 * The recording editor while it plays a meeting of six hours, beside itself without a waveform: what
 * the waveform and the bar of changes cost while the playhead moves over them, at three widths.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CDPSession } from 'playwright-core';
import { joinSound } from '../practice/archive/ffmpeg.ts';
import { SOUND_ONLY_SECONDS } from '../practice/archive/recordedFiles.ts';
import { peaksFileOf } from '../practice/archive/recordingTools.ts';
import { COUNCIL, FORUM } from '../practice/council/example.ts';
import { openAMeeting } from '../testing/screens/openAMeeting.ts';
import { startScreens, type Screens } from '../testing/screens/screens.ts';

const SECONDS = 6 * 3600;
const SIZES = [
  [390, 844],
  [1280, 800],
  [2560, 1440],
] as const;
const WATCHED_FOR_MILLISECONDS = 5000;
const RECORDING = `/${COUNCIL}/${COUNCIL}_${FORUM}.mp4`;
const PEAKS = `/${COUNCIL}/${COUNCIL}_${FORUM}.peaks`;

const SLOWEST_FRAME_ALLOWED_MILLISECONDS = 100;
/** The most that may be used of one processor core. */
const SHARE_ALLOWED = 0.1;
const MEGABYTES_ALLOWED = 5;

type Measured = { slowestFrame: number; share: number; megabytes: number };

export async function run(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-bench-'));
  const screens = await startScreens();
  try {
    const { files } = screens.council.store;
    const peaks = await layTheLongRecording(screens, join(folder, 'six-hours.mp4'));
    const faults = new Set<string>();
    for (const [width, height] of SIZES) {
      files.delete(PEAKS);
      const without = await measure(screens, width, height);
      files.set(PEAKS, { type: 'application/octet-stream', body: peaks });
      const drawn = await measure(screens, width, height);
      const share = drawn.share - without.share;
      const megabytes = drawn.megabytes - without.megabytes;
      console.table({
        [`${width} wide, slowest frame`]: `${drawn.slowestFrame.toFixed(0)} ms`,
        'of one core': `${(drawn.share * 100).toFixed(1)} %`,
        'of it for the waveform': `${(share * 100).toFixed(1)} %`,
        "the page's memory": `${drawn.megabytes.toFixed(1)} MB`,
        'of it for the waveform ': `${megabytes.toFixed(1)} MB`,
      });
      if (drawn.slowestFrame > SLOWEST_FRAME_ALLOWED_MILLISECONDS) faults.add('a frame is slow');
      if (share > SHARE_ALLOWED) faults.add('the waveform takes too much of the processor');
      if (megabytes > MEGABYTES_ALLOWED) faults.add('the waveform takes too much memory');
    }
    if (faults.size > 0) throw new Error([...faults].join('; '));
  } finally {
    await screens.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Makes a long recording of the practice council's own, repeated, and gives its waveform. */
async function layTheLongRecording({ council }: Screens, long: string): Promise<Buffer> {
  const { files } = council.store;
  const kept = files.get(RECORDING);
  if (!kept || !('path' in kept)) throw new Error('the practice council has no recording');
  const { path } = kept;
  const whole = Math.floor(SECONDS / SOUND_ONLY_SECONDS);
  const pieces = Array.from({ length: whole }, () => ({ path }));
  await joinSound([...pieces, { path, toSeconds: SECONDS % SOUND_ONLY_SECONDS }], long);
  files.set(RECORDING, { ...kept, path: long });
  return peaksFileOf(long);
}

async function measure(screens: Screens, width: number, height: number): Promise<Measured> {
  const page = await screens.open({ signedInAs: 1, width, height });
  await openAMeeting(page, 'Past', 'Town centre forum', 'Edit the recording');
  await page.getByText(/^About 6:00:0/).waitFor();
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  await page.evaluate(`(async () => {
    const player = document.querySelector('audio');
    player.muted = true;
    player.currentTime = ${SECONDS / 2};
    await player.play();
  })()`);
  const before = await metricsOf(session);
  const slowestFrame = await page.evaluate<number>(`new Promise((resolve) => {
    const begun = performance.now();
    let slowest = 0;
    let last = begun;
    requestAnimationFrame(function frame(now) {
      slowest = Math.max(slowest, now - last);
      last = now;
      if (now - begun > ${WATCHED_FOR_MILLISECONDS}) resolve(slowest);
      else requestAnimationFrame(frame);
    });
  })`);
  const after = await metricsOf(session);
  await session.send('HeapProfiler.collectGarbage');
  const { bytes } = await metricsOf(session);
  await page.context().close();
  const share = (after.busySeconds - before.busySeconds) / (after.atSecond - before.atSecond);
  return { slowestFrame, share, megabytes: bytes / 1e6 };
}

async function metricsOf(
  session: CDPSession,
): Promise<{ atSecond: number; busySeconds: number; bytes: number }> {
  const { metrics } = await session.send('Performance.getMetrics');
  const valueOf = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
  return {
    atSecond: valueOf('Timestamp'),
    busySeconds: valueOf('TaskDuration'),
    bytes: valueOf('JSHeapUsedSize'),
  };
}
