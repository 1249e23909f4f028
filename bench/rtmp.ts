/** How many times faster than one broadcast needs RTMP's chunks and AMF0 are written and read. */
import {
  amf0EcmaArray,
  amf0Object,
  decodeAmf0,
  encodeAmf0,
} from '../programs/capture/rtmp/commands/amf0.ts';
import { frameBody } from '../programs/capture/rtmp/media/audioMessages.ts';
import { createChunkReader } from '../programs/capture/rtmp/wire/chunkReader.ts';
import { createChunkWriter } from '../programs/capture/rtmp/wire/chunkWriter.ts';
import { setChunkSizeMessage } from '../programs/capture/rtmp/wire/protocolControl.ts';
import { AUDIO } from '../programs/capture/rtmp/wire/rtmpMessage.ts';
import {
  BITS_A_SECOND,
  millisecondsBeforeFrame,
  SAMPLE_RATE,
  SAMPLES_IN_A_FRAME,
} from '../programs/shared/sound/soundFormat.ts';
import { bytesInMemory } from './measuring/bytesInMemory.ts';

const BYTES_A_SECOND = BITS_A_SECOND / 8;
/**
 * An hour's frames, rounded up to whole ones. A round in measure takes this many turns, whatever
 * it measures.
 */
const FRAMES_IN_AN_HOUR = Math.ceil((3600 * SAMPLE_RATE) / SAMPLES_IN_A_FRAME);
const BYTES_IN_A_FRAME = Math.round((BYTES_A_SECOND * SAMPLES_IN_A_FRAME) / SAMPLE_RATE);
const CHUNK_SIZE = 4096;
const HOURS_MEASURED = 5;
const TIMES_FASTER_WANTED = 10_000;
/** Memory may grow by less than a byte for each frame, so nothing of any frame is kept. */
const MOST_GROWTH_BYTES = HOURS_MEASURED * FRAMES_IN_AN_HOUR;

/** The commands before the sound, in both directions: all the AMF0 of a broadcast. */
const COMMANDS = [
  [
    'connect',
    1,
    amf0Object({
      app: 'council',
      type: 'nonprivate',
      flashVer: 'FMLE/3.0 (compatible; Ondraval)',
      tcUrl: 'rtmps://live.example.org:443/council',
    }),
  ],
  ['publish', 5, null, 'council-chamber', 'live'],
  [
    '@setDataFrame',
    'onMetaData',
    amf0EcmaArray({ audiocodecid: 10, audiodatarate: 64, stereo: false }),
  ],
  [
    'onStatus',
    0,
    null,
    amf0Object({
      level: 'status',
      code: 'NetStream.Publish.Start',
      description: 'Publishing council-chamber.',
    }),
  ],
];

export async function run(): Promise<void> {
  const body = frameBody(new Uint8Array(BYTES_IN_A_FRAME).fill(0x5a));
  const writer = createChunkWriter();
  const reader = createChunkReader();
  // The new size is announced in chunks of the old one, and the reader takes it in before the
  // writer changes over. A reader that missed it would look for chunk headers at the wrong places
  // in any frame longer than the old size.
  reader.read(writer.chunksOf(setChunkSizeMessage(CHUNK_SIZE)));
  writer.setChunkSize(CHUNK_SIZE);
  // Frames differ by their timestamp alone: the body is one shared array, so filling it costs the
  // measured turns nothing.
  const chunksOfFrame = (frame: number) =>
    writer.chunksOf({
      chunkStreamId: 4,
      typeId: AUDIO,
      messageStreamId: 1,
      timestamp: millisecondsBeforeFrame(frame),
      body,
    });
  // Made once, before measuring, so that the two readers are timed without the writers' work.
  const chunks = chunksOfFrame(1);
  const encoded = COMMANDS.map((command) => encodeAmf0(command));

  const rows = [
    measure('chunk writer', (frame) => chunksOfFrame(frame).length),
    measure('chunk reader', () => {
      const { messages, fault } = reader.read(chunks);
      // Exactly one message has to come out for a frame's chunks, or the reader would be credited
      // with bytes it had not turned into a message.
      if (fault !== null || messages.length !== 1)
        throw new Error(`a frame was not read: ${fault}`);
      return chunks.length;
    }),
    measure('AMF0 writer', (turn) => encodeAmf0(COMMANDS[turn % COMMANDS.length] ?? []).length),
    measure('AMF0 reader', (turn) => {
      // Turns go round the four commands: turn 5 takes 5 % 4 = 1, the publish command. The index
      // stays in range, so the empty array is there for the types.
      const bytes = encoded[turn % encoded.length] ?? new Uint8Array(0);
      const { refused } = decodeAmf0(bytes);
      if (refused !== null) throw new Error(refused);
      return bytes.length;
    }),
  ];
  console.table(
    Object.fromEntries(
      rows.map(({ what, bytesASecond, growthBytes }) => [
        what,
        {
          'MB a second': Math.round(bytesASecond / 1e6),
          'times one broadcast': Math.round(bytesASecond / BYTES_A_SECOND),
          'kB more in memory after five hours': Math.round(growthBytes / 1000),
        },
      ]),
    ),
  );
  // The table is out before these checks, so the figures can be read even when the run fails.
  // Growth equal to the limit passes, and a row that misses both aims is named twice in the error.
  const tooSlow = rows.filter((row) => row.bytesASecond < TIMES_FASTER_WANTED * BYTES_A_SECOND);
  const growing = rows.filter((row) => row.growthBytes > MOST_GROWTH_BYTES);
  const missed = [...tooSlow, ...growing].map((row) => row.what);
  if (missed.length > 0) throw new Error(`too slow, or growing: ${missed.join(', ')}`);
}

/**
 * Takes the quickest of several rounds of an hour's work, after one to warm up: the machine has
 * other work too.
 */
function measure(what: string, turn: (number: number) => number) {
  // One round: the sum of what the turns return, divided by the milliseconds gone, times 1000. So
  // 30,000,000 bytes in 500 ms are 60,000,000 bytes a second. Numbers begin at 0 again in each
  // round, which takes the chunk writer's timestamps back too.
  const bytesASecondForAnHour = () => {
    let bytes = 0;
    const beganAt = performance.now();
    for (let number = 0; number < FRAMES_IN_AN_HOUR; number += 1) bytes += turn(number);
    return (bytes / (performance.now() - beganAt)) * 1000;
  };
  bytesASecondForAnHour();
  // Read after the warm-up, so what the first round leaves in memory does not count as growth.
  const before = bytesInMemory();
  const speeds = Array.from({ length: HOURS_MEASURED }, bytesASecondForAnHour);
  return { what, bytesASecond: Math.max(...speeds), growthBytes: bytesInMemory() - before };
}
