/*
 * Holds the chunk writer and the chunk reader to RTMP's bytes and to each other. The writer's
 * output is compared with hex written by hand, the reader is fed such hex in one or many pieces,
 * and some tests send the writer's chunks through the reader. A reader keeps its state from one
 * piece to the next, so every check starts with a new one. In the hex, a chunk's first byte has
 * the header's format in its top two bits and the chunk stream below: c3 is format 3 on stream 3.
 */
import { expect, test } from 'vitest';
import { createChunkReader } from './chunkReader.ts';
import { createChunkWriter } from './chunkWriter.ts';
import type { RtmpMessage } from './rtmpMessage.ts';

const message = (fields: Partial<RtmpMessage>): RtmpMessage => ({
  chunkStreamId: 3,
  typeId: 20,
  messageStreamId: 0,
  timestamp: 0,
  body: Buffer.alloc(0),
  ...fields,
});
/**
 * Each byte is its own position, so a byte lost, doubled or moved between chunks changes the hex.
 */
const counting = (length: number) => Uint8Array.from({ length }, (_, at) => at);
const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex');
const bytesOf = (text: string) => Buffer.from(text.replaceAll(' ', ''), 'hex');
/**
 * One reader takes all the pieces in turn. The last reading's fault is enough, since a reader that
 * has failed gives the same fault on later reads.
 */
const readIn = (pieces: Uint8Array[]) => {
  const reader = createChunkReader();
  const readings = pieces.map((piece) => reader.read(piece));
  return {
    messages: readings.flatMap((reading) => reading.messages),
    fault: readings.at(-1)?.fault ?? null,
  };
};

test('a message longer than the chunk size goes on in chunks without a header', () => {
  const body = counting(200);
  // 200 is c8: 128 bytes go behind the full header and the other 72 behind c3. The message
  // stream's id stands low byte first, unlike the length.
  expect(hex(createChunkWriter().chunksOf(message({ body, messageStreamId: 1 })))).toBe(
    `03 000000 0000c8 14 01000000 ${hex(body.subarray(0, 128))} c3 ${hex(body.subarray(128))}`.replaceAll(
      ' ',
      '',
    ),
  );
});

test('a time that fills the 3-byte field stands in four bytes of its own, in every chunk', () => {
  const writer = createChunkWriter();
  // Three bytes at size 2 make two chunks, which shows what the second one repeats.
  writer.setChunkSize(2);
  const chunksAt = (timestamp: number) =>
    hex(writer.chunksOf(message({ timestamp, body: counting(3) })));
  expect(chunksAt(0xfffffe)).toBe(hex(bytesOf('03fffffe0000031400000000 0001 c302')));
  // 0xffffff needs the long form although it would fit, because ffffff in the field is the sign
  // for it.
  expect(chunksAt(0xffffff)).toBe(
    hex(bytesOf('03ffffff0000031400000000 00ffffff0001 c300ffffff02')),
  );
  // Times are written modulo 2^32, so this one becomes 5.
  expect(chunksAt(2 ** 32 + 5)).toBe(hex(bytesOf('030000050000031400000000 0001 c302')));
});

// The ids at the edges of each header length. 319 - 64 = 255 fits in one more byte; 320 - 64 = 256
// takes two, low byte first, as 00 01.
test.each([
  [63, '3f'],
  [64, '0000'],
  [319, '00ff'],
  [320, '010001'],
  [65599, '01ffff'],
])('chunk stream %i is written and read back', (chunkStreamId, header) => {
  const chunks = createChunkWriter().chunksOf(message({ chunkStreamId }));
  // With an empty body, 11 bytes of message header (22 hex digits) follow the id, and cutting them
  // off leaves the id's own bytes.
  expect(hex(chunks).slice(0, -22)).toBe(header);
  expect(readIn([chunks]).messages).toEqual([message({ chunkStreamId })]);
});

test('the writer refuses what RTMP cannot carry', () => {
  const writer = createChunkWriter();
  expect(() => writer.chunksOf(message({ chunkStreamId: 1 }))).toThrow(
    '1 is not a chunk stream RTMP allows',
  );
  // 2^24 is one more than the 3-byte length field can hold.
  expect(() => writer.chunksOf(message({ body: new Uint8Array(2 ** 24) }))).toThrow(
    'a message of 16777216 bytes is too long for RTMP',
  );
  expect(() => writer.setChunkSize(0)).toThrow('0 is not a chunk size RTMP allows');
});

/** Every format of header, interleaved streams, a changed size and an extended time in one go. */
const CONVERSATION = bytesOf(
  [
    // Stream 3 begins 130 bytes at chunk size 128, and stream 5 says all it has between its chunks.
    `03 000064 000082 14 01000000 ${'aa'.repeat(128)}`,
    '05 000001 000001 08 02000000 b1',
    'c3 aaaa',
    // Stream 5 goes on by steps of 16: with a new length, without, and without any header.
    '45 000010 000002 09 b2b2',
    '85 000010 b3b3',
    'c5 b4b4',
    // The chunk size becomes 2 for the bytes right behind it.
    '02 000000 000004 01 00000000 80000002',
    // An extended time near the end of 32 bits, its chunks repeating it, and a step over the end.
    '06 ffffff 000003 08 01000000 fffffffa c1c1 c6 fffffffa c1',
    '86 00000a c2c2 c6 c2',
    // Stream 6 gives up half a message, and its next chunk begins another.
    'c6 c3c3',
    '02 000000 000004 02 00000000 0000 c2 0006',
    'c6 c4c4 c6 c4',
    // A message without a body.
    '03 000000 000000 14 00000000',
  ].join(''),
);
/**
 * Chunk stream, type, message stream, time and body. Stream 5 repeats its step of 16 when a header
 * leaves it out: 1, 17, 33, 49. On stream 6, 4294967290 + 10 wraps to 4, and the abandoned message
 * still takes its step to 14, so the next stands at 24.
 */
const SAID = [
  [3, 20, 1, 100, 'aa'.repeat(130)],
  [5, 8, 2, 1, 'b1'],
  [5, 9, 2, 17, 'b2b2'],
  [5, 9, 2, 33, 'b3b3'],
  [5, 9, 2, 49, 'b4b4'],
  [2, 1, 0, 0, '80000002'],
  [6, 8, 1, 4294967290, 'c1c1c1'],
  [6, 8, 1, 4, 'c2c2c2'],
  [2, 2, 0, 0, '00000006'],
  [6, 8, 1, 24, 'c4c4c4'],
  [3, 20, 0, 0, ''],
];

function whatIsSaidBy(pieces: Uint8Array[]) {
  const { messages, fault } = readIn(pieces);
  expect(fault).toBeNull();
  return messages.map((one) => [
    one.chunkStreamId,
    one.typeId,
    one.messageStreamId,
    one.timestamp,
    hex(one.body),
  ]);
}

test('the same bytes give the same messages, wherever they are split', () => {
  // Stream 5 became whole first.
  const inOrder = [SAID[1], SAID[0], ...SAID.slice(2)];
  expect(whatIsSaidBy([CONVERSATION])).toEqual(inOrder);
  expect(whatIsSaidBy(Array.from(CONVERSATION, (byte) => Uint8Array.of(byte)))).toEqual(inOrder);
  // Cuts in two at every place, so each header, extended time and body is also broken once at each
  // of its bytes.
  for (let at = 1; at < CONVERSATION.length; at += 1) {
    expect(whatIsSaidBy([CONVERSATION.subarray(0, at), CONVERSATION.subarray(at)])).toEqual(
      inOrder,
    );
  }
});

// The first c4 begins a new message and takes the last header's time as its step: 0x1000000 twice
// is 0x2000000. Once 84 has given a step of 5, no extra four bytes are expected, so dd comes right
// behind c4.
test('an extended time stands before a message without a header, and is no time of its own', () => {
  const { messages } = readIn([
    bytesOf('04 ffffff 000001 08 01000000 01000000 aa  c4 01000000 bb  84 000005 cc  c4 dd'),
  ]);
  expect(messages.map((one) => [one.timestamp, hex(one.body)])).toEqual([
    [0x1000000, 'aa'],
    [0x2000000, 'bb'],
    [0x2000005, 'cc'],
    [0x200000a, 'dd'],
  ]);
});

// In the second case 128 of 255 bytes have come when a new header arrives. In the last, the size's
// top bit is dropped, which leaves 0.
test.each([
  ['chunk stream 4 began without a full header', '44 000000 000001 08 aa'],
  [
    'chunk stream 4 began a message inside another',
    `04 000000 0000ff 08 01000000 ${'aa'.repeat(128)} 84 000000`,
  ],
  ['a message of 65537 bytes is longer than is taken', '04 000000 010001 08 01000000'],
  ['the chunk size was set to 0', '02 000000 000004 01 00000000 80000000'],
])('a server can be wrong: %s', (fault, bytes) => {
  const good = bytesOf('03 000000 000001 14 00000000 aa');
  const reader = createChunkReader();
  const reading = reader.read(Buffer.concat([good, bytesOf(bytes), good]));
  expect(reading.fault).toBe(fault);
  expect(reading.messages[0]?.body).toEqual(Buffer.of(0xaa));
  // Only type 20 is looked for, so a control message read before the fault does not matter here.
  expect(reading.messages.slice(1).filter((one) => one.typeId === 20)).toEqual([]);
  expect(reader.read(good)).toEqual({ messages: [], fault });
});

test('the memory that a server can take is bounded', () => {
  const writer = createChunkWriter();
  // Ids 2 to 66. Their messages are all complete, so a stream counts towards the 64 even when
  // nothing of it is pending.
  const streams = Array.from({ length: 65 }, (_, at) =>
    writer.chunksOf(message({ chunkStreamId: at + 2 })),
  );
  expect(readIn(streams.slice(0, 64)).fault).toBeNull();
  expect(readIn(streams).fault).toBe('more than 64 chunk streams were opened');

  // Exactly the longest body that is taken; one byte more is the fault tested above.
  const longest = message({ body: Buffer.alloc(65536).fill(7) });
  expect(readIn([writer.chunksOf(longest)]).messages).toEqual([longest]);
});
