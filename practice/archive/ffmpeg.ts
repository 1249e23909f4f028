/** What ffmpeg does for the archive: it makes recordings, cuts them, and tells what is in them. */
import { spawn } from 'node:child_process';
import { rm, writeFile } from 'node:fs/promises';

const FFMPEG = process.env['ONDRAVAL_FFMPEG'] ?? 'ffmpeg';

const PICTURE = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '36', '-pix_fmt', 'yuv420p'];
/** At five pictures a second, a key frame every 50 lets the recording be cut every ten seconds. */
export const PICTURE_CODING = [...PICTURE, '-g', '50', '-keyint_min', '50', '-sc_threshold', '0'];

/** Gives ffmpeg's output, or fails with the last lines that it said. */
export async function runFfmpeg(
  given: readonly string[],
): Promise<{ written: Buffer; said: string }> {
  const child = spawn(FFMPEG, ['-hide_banner', '-nostdin', ...given], {
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const written: Buffer[] = [];
  let said = '';
  child.stdout.on('data', (bytes: Buffer) => written.push(bytes));
  child.stderr.on('data', (bytes: Buffer) => (said += bytes.toString()));
  const code = await new Promise((resolve, reject) => {
    child.once('error', reject);
    child.once('close', resolve);
  });
  if (code !== 0) throw new Error(`ffmpeg gave up: ${said.slice(-500)}`);
  return { written: Buffer.concat(written), said };
}

/** Joins pieces of sound as they are, so they must have been encoded alike. */
export async function joinSound(
  pieces: readonly { path: string; fromSeconds?: number; toSeconds?: number }[],
  joined: string,
): Promise<void> {
  const lines = pieces.flatMap(({ path, fromSeconds, toSeconds }) => [
    `file '${path.replaceAll("'", String.raw`'\''`)}'`,
    ...(fromSeconds === undefined ? [] : [`inpoint ${fromSeconds}`]),
    ...(toSeconds === undefined ? [] : [`outpoint ${toSeconds}`]),
  ]);
  const list = `${joined}.pieces`;
  await writeFile(list, lines.join('\n'));
  const input = ['-f', 'concat', '-safe', '0', '-i', list];
  // The pieces' times overlap by a frame or two. A file without times lets them follow each other.
  const frames = `${joined}.aac`;
  await runFfmpeg([...input, '-vn', '-c', 'copy', '-y', frames]);
  await runFfmpeg(['-i', frames, '-c', 'copy', '-movflags', '+faststart', '-y', joined]);
  await Promise.all([rm(list), rm(frames)]);
}
