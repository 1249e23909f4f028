/**
 * The time from the officer's press of Go live, in the window, to the room's first sound at the
 * streaming server, beside an ffmpeg that is started then to publish the same tone.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import type { StreamingServer } from '../practice/streaming/streaming.ts';
import { startStreamingServer } from '../practice/streaming/streamingServer.ts';
import { BITS_A_SECOND, SAMPLE_RATE } from '../programs/shared/sound/soundFormat.ts';
import { FFMPEG } from '../testing/sound/decodedSound.ts';
import { getTheMeetingReady, press, signIn } from '../testing/application/officer.ts';
import { startOndravalInACouncil } from '../testing/application/ondravalInACouncil.ts';
import { until } from '../testing/until.ts';

const TIMES = 5;
/** A frame larger than this holds sound: silence takes a handful of bytes. */
const MORE_THAN_SILENCE_BYTES = 50;

export async function run(): Promise<void> {
  const ours: number[] = [];
  const ffmpegs: number[] = [];
  for (let time = 1; time <= TIMES; time += 1) {
    ours.push(await goLiveInTheWindow());
    ffmpegs.push(await publishByFfmpeg());
  }
  console.table({
    "from Go live's press to sound at the server": { milliseconds: middleOf(ours) },
    'from the start of an ffmpeg that publishes': { milliseconds: middleOf(ffmpegs) },
  });
}

async function goLiveInTheWindow(): Promise<number> {
  const { council, page: pageOf, end } = await startOndravalInACouncil();
  try {
    const page = await pageOf();
    await signIn(page);
    await getTheMeetingReady(page);
    await press(page, 'Go live');
    const itself = page.getByRole('button', { name: 'Go live now', exact: true });
    // This wait is not counted: a question takes no press in its first moment.
    await itself.click({ trial: true });
    return await untilSoundCame(council.streaming, () => itself.click());
  } finally {
    await end();
  }
}

/** Waits for the first sound, on a new publish or on one that had only silence until now. */
async function untilSoundCame(
  { published }: StreamingServer,
  begin: () => Promise<void> | void,
): Promise<number> {
  const framesBefore = published.map(({ frames }) => frames.length);
  const began = performance.now();
  const begun = begin();
  await until('sound', () =>
    published.some(({ frames }, place) =>
      frames
        .slice(framesBefore[place] ?? 0)
        .some(({ body }) => body.length > MORE_THAN_SILENCE_BYTES),
    ),
  );
  const took = performance.now() - began;
  await begun;
  return took;
}

async function publishByFfmpeg(): Promise<number> {
  const server = await startStreamingServer();
  let ffmpeg: ChildProcess | undefined;
  try {
    return await untilSoundCame(server, () => {
      const tone = `-re -f lavfi -i sine=997:r=${SAMPLE_RATE} -ac 1 -c:a aac -b:a ${BITS_A_SECOND}`;
      const to = `-f flv rtmp://localhost:${server.port}/live/ffmpeg`;
      ffmpeg = spawn(FFMPEG, `-v error -nostdin ${tone} ${to}`.split(' '), { stdio: 'inherit' });
    });
  } finally {
    ffmpeg?.kill('SIGKILL');
    await server.close();
  }
}

function middleOf(measured: readonly number[]): number {
  return Math.round(measured.toSorted((one, other) => one - other)[measured.length >> 1] ?? NaN);
}
