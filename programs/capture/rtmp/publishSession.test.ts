/*
 * Drives a publish session from both sides: the harness plays the connection and the server, and
 * the tests compare what the session wrote, logged and reported. Server messages go through the
 * program's own chunk writer into `bytesReceived`, and the session's output is read back with its
 * chunk reader. No socket or clock runs, so a test itself says when a connection opens, the socket
 * clears or a deadline passes. The transaction numbers in the server's answers are written by hand
 * and must follow the order of the session's commands: connect 1, createStream 4, publish 5, then
 * 6 and 7 for the stop.
 */
import { expect, test } from 'vitest';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import {
  type Amf0Value,
  amf0EcmaArray,
  amf0Object,
  decodeAmf0,
  encodeAmf0,
  isAmf0Object,
} from './commands/amf0.ts';
import type { PublishEnding } from './publishing.ts';
import {
  createPublishSession,
  type PublishSession,
  type PublishSessionSettings,
} from './publishSession.ts';
import { unsigned32 } from './wire/bytes.ts';
import { createChunkReader } from './wire/chunkReader.ts';
import { createChunkWriter } from './wire/chunkWriter.ts';

/**
 * Holds characters that percent-encoding changes (ä becomes %C3%A4), so its raw and encoded forms
 * differ and the log must be kept free of both.
 */
const PASSWORD = 'pä@ss/+1';
const ASKS = 'code=403 need auth; authmod=adobe';
const CHALLENGES = 'authmod=adobe ?reason=needauth&user=clerk&salt=s4lt&challenge=c&opaque=0p4que';
const STARTED = amf0Object({ level: 'status', code: 'NetStream.Publish.Start' });

/** A session with a server on the other side that says what the test has it say. */
function startSession(given: Partial<PublishSessionSettings> = {}, hear = (_line: string) => {}) {
  // These arrays and the set are handed to the test as they are and go on filling, so a test can
  // look at them again after each step.
  const lines: string[] = [];
  const told: string[] = [];
  const endings: PublishEnding[] = [];
  const deadlines = new Set<string>();
  let socketIsClear = true;
  let written: Uint8Array[] = [];
  // Replaced whenever the session opens a connection. RTMP chunk headers may lean on earlier ones
  // of the same connection, so a writer's memory must not pass from one connection to the next.
  let serversWriter = createChunkWriter();

  const session: PublishSession = createPublishSession(
    {
      address: {
        host: 'live.example',
        port: 443,
        insideTls: true,
        application: 'council',
        streamName: 'room',
      },
      credential: { user: 'clerk', password: PASSWORD },
      acknowledgementWindowBytes: 4096,
      firstFrameMilliseconds: 0,
      // The same byte that fills `serverHandshake`, so the server's S2 matches the random bytes
      // the session sent, and the handshake line in the log can say so.
      randomBytes: (count) => new Uint8Array(count).fill(7),
      ...given,
    },
    {
      openConnection() {
        told.push('open');
        // Emptied here so that `sent` reads the connection in use and not those before it.
        written = [];
        serversWriter = createChunkWriter();
      },
      closeConnection: (how) => void told.push(`close ${how}`),
      write: (bytes) => void written.push(bytes),
      nothingOfOursIsUnwritten: () => socketIsClear,
      // The set holds the names of the deadlines now running. Starting one that already runs
      // leaves a single entry, so a restart does not show here.
      startDeadline: (name) => void deadlines.add(name),
      cancelDeadline: (name) => void deadlines.delete(name),
      accepted: () => void told.push('accepted'),
      acknowledged: () => void told.push('acknowledged'),
      ended(ending) {
        endings.push(ending);
        told.push('ended');
      },
      log(line) {
        lines.push(line);
        hear(line);
      },
    },
  );

  // Gives the bytes without delivering them, so that a test can repeat them or join them with
  // others. RTMP keeps chunk stream 2 and message stream 0 for such control messages.
  const control = (typeId: number, body: Uint8Array) =>
    serversWriter.chunksOf({ chunkStreamId: 2, typeId, messageStreamId: 0, timestamp: 0, body });
  const command = (...values: Amf0Value[]) =>
    serversWriter.chunksOf({
      chunkStreamId: 3,
      typeId: 20,
      messageStreamId: 0,
      timestamp: 0,
      body: encodeAmf0(values),
    });

  // Encodes and delivers at once, each call as one piece of bytes.
  const say = (...values: Amf0Value[]) => session.bytesReceived(command(...values));
  /** Everything written on the connection in use after the handshake. */
  const sent = () => {
    // The session's side of the handshake is 3073 bytes: one for the version and two blocks of
    // 1536. A new reader goes through everything from the start on each call, so calling this
    // twice gives the same messages and not only the newer ones.
    const { messages, fault } = createChunkReader().read(Buffer.concat(written).subarray(3073));
    expect(fault).toBeNull();
    return messages;
  };
  const commandsSent = () =>
    sent()
      .filter((message) => message.typeId === 20)
      .map((message) => decodeAmf0(message.body).values);
  // Needs a connection that the session has already asked for: `begin` opens the first one, and a
  // refusal that leads to another attempt opens the next.
  const shakeHands = () => {
    session.connectionOpened('live.example:443, TLSv1.3');
    session.bytesReceived(serverHandshake());
  };
  // Answers only what the session waits for. Transactions 2 and 3, releaseStream and FCPublish,
  // get no answer, and the publish must be accepted all the same. The 1 in the second answer is
  // the stream to publish on.
  const publish = () => {
    session.begin();
    shakeHands();
    say('_result', 1, amf0Object({}), amf0Object({}));
    say('_result', 4, null, 1);
    say('onStatus', 0, null, STARTED);
  };
  // Changes only what the session hears when it asks. To report that the socket has cleared, a
  // test must also call `session.socketIsClear()`.
  const setSocketIsClear = (isClear: boolean) => void (socketIsClear = isClear);

  return {
    session,
    lines,
    told,
    endings,
    deadlines,
    control,
    command,
    say,
    sent,
    commandsSent,
    shakeHands,
    publish,
    setSocketIsClear,
  };
}

/** What the connect asked for, the exchange's query included. */
function applicationIn([connect]: Amf0Value[][]): string {
  // Skips the command's name and transaction number. The returned words for a missing part make a
  // failed comparison say what was missing.
  const [, , commandObject] = connect ?? [];
  if (commandObject === undefined || !isAmf0Object(commandObject)) return 'no connect';
  const application = commandObject.properties.get('app');
  if (typeof application !== 'string') return 'no application';
  // The address must carry the same application, query included, as the `app` property does.
  expect(commandObject.properties.get('tcUrl')).toBe(`rtmps://live.example:443/${application}`);
  return application;
}

function serverHandshake(version = 3): Uint8Array {
  // One version byte, then S1 and S2 of 1536 bytes each. Only byte 0 takes the version; the rest
  // stays 7.
  return new Uint8Array(3073).fill(7).fill(version, 0, 1);
}

function frame(number: number): SoundFrame {
  // The sound is one byte equal to the frame's number, so a message read back tells which frame it
  // was: frame 10 ends in the byte 10. Above 255 the byte wraps round.
  return { number, sound: Uint8Array.of(number), from: 'room' };
}

test('a server that talks without end is left, and one that acknowledges every frame is not', () => {
  const { session, publish, control, endings } = startSession();
  publish();
  // Encoded once and delivered thousands of times. This works because it is the first message on
  // its chunk stream and so has a full header, which does not depend on what came before.
  const acknowledgement = control(3, unsigned32(0));
  for (let number = 0; number < 20_000; number += 1) {
    session.send({ ...frame(number), sound: new Uint8Array(340) });
    session.bytesReceived(acknowledgement);
  }
  expect(endings).toEqual([]);
  const aThousand = Buffer.concat(Array(1000).fill(acknowledgement));
  // Now 11,000 acknowledgements arrive with no frame sent between them. Bytes that come after the
  // ending must not add a second one, as the exact list below demands.
  for (let thousands = 0; thousands < 11; thousands += 1) session.bytesReceived(aThousand);
  expect(endings).toEqual([{ how: 'lost', why: expect.stringContaining('without end') }]);
});

test('a publish goes through its stages in order, however the bytes arrive', () => {
  const whole = startSession();
  whole.publish();
  expect(whole.lines).toEqual([
    'connection 1 of this attempt is open: live.example:443, TLSv1.3',
    'handshake done; S2 gave back our random bytes',
    'sent connect, transaction 1',
    'the connect was for app "council"',
    'received _result, transaction 1: {}, {}',
    'sent Set Chunk Size: 4096 bytes',
    'sent Window Acknowledgement Size: 4096 bytes',
    'sent releaseStream, transaction 2',
    'sent FCPublish, transaction 3',
    'sent createStream, transaction 4',
    'received _result, transaction 4: null, 1',
    'sent publish, transaction 5',
    'received onStatus, transaction 0: null, {level: "status", code: "NetStream.Publish.Start"}',
    'Wowza accepted the publish; sent the metadata and the AudioSpecificConfig',
  ]);
  // The list is exact, so it also shows that nothing was closed or ended on the way.
  expect(whole.told).toEqual(['open', 'accepted']);
  expect(whole.deadlines).toEqual(new Set());
  expect(whole.commandsSent()).toEqual([
    [
      'connect',
      1,
      amf0Object({
        app: 'council',
        type: 'nonprivate',
        flashVer: 'FMLE/3.0 (compatible; Ondraval)',
        tcUrl: 'rtmps://live.example:443/council',
      }),
    ],
    ['releaseStream', 2, null, 'room'],
    ['FCPublish', 3, null, 'room'],
    ['createStream', 4, null],
    ['publish', 5, null, 'room', 'live'],
  ]);
  // Each triple is chunk stream, message type and message stream. The first six go on message
  // stream 0; publish, the metadata and the sound configuration go on stream 1, the number the
  // server gave for createStream.
  expect(whole.sent().map((one) => [one.chunkStreamId, one.typeId, one.messageStreamId])).toEqual([
    [3, 20, 0],
    [2, 1, 0],
    [2, 5, 0],
    [3, 20, 0],
    [3, 20, 0],
    [3, 20, 0],
    [8, 20, 1],
    [4, 18, 1],
    [4, 8, 1],
  ]);

  // Index 7 is the type 18 message in the list above.
  expect(decodeAmf0(whole.sent()[7]?.body ?? new Uint8Array(0)).values).toEqual([
    '@setDataFrame',
    'onMetaData',
    amf0EcmaArray({
      audiocodecid: 10,
      audiodatarate: 64,
      audiosamplerate: 48000,
      audiosamplesize: 16,
      stereo: false,
      encoder: 'Ondraval laptop capture',
    }),
  ]);

  const byteByByte = startSession();
  byteByByte.session.begin();
  byteByByte.session.connectionOpened('live.example:443, TLSv1.3');
  // The answers are encoded after `begin`, because opening the connection replaces the server's
  // writer.
  const { command } = byteByByte;
  const everything = Buffer.concat([
    serverHandshake(),
    command('_result', 1, amf0Object({}), amf0Object({})),
    command('_result', 4, null, 1),
    command('onStatus', 0, null, STARTED),
  ]);
  // Splits the handshake and every chunk header at each possible place. The session must hold what
  // is incomplete and arrive at the same lines and messages as when whole pieces came.
  for (const byte of everything) byteByByte.session.bytesReceived(Uint8Array.of(byte));
  expect(byteByByte.lines).toEqual(whole.lines);
  expect(byteByByte.sent()).toEqual(whole.sent());
});

test('the credential exchange takes three connections on one deadline, and tells no secret', () => {
  const { session, lines, told, deadlines, commandsSent, say, shakeHands, command, endings } =
    startSession();
  session.begin();
  shakeHands();
  // Bytes that follow the refusal must not reach the next connection.
  session.bytesReceived(
    Buffer.concat([
      command('_error', 1, null, amf0Object({ description: ASKS })),
      command('_error', 9, null, 'late'),
    ]),
  );
  shakeHands();
  expect(applicationIn(commandsSent())).toBe('council?authmod=adobe&user=clerk');
  say('_error', 1, null, amf0Object({ description: CHALLENGES }));
  shakeHands();
  // Takes what stands between the two parameters. If the query has another form the result is
  // empty, and the length check fails. 24 characters is the length of 16 bytes in base64.
  const response =
    /&response=([^&]*)&opaque=0p4que$/.exec(applicationIn(commandsSent()))?.[1] ?? '';
  expect(response).toHaveLength(24);
  expect(told).toEqual(['open', 'open', 'open']);
  expect(deadlines).toEqual(new Set(['answer']));

  // The server's last answer repeats the password as a property name, and its encoded form and the
  // response inside a value, to show that all three are struck out wherever they stand.
  const encoded = encodeURIComponent(PASSWORD);
  say(
    '_error',
    1,
    null,
    amf0Object({ [PASSWORD]: `no ${encoded} ${response}\n?reason=authfailed` }),
  );
  expect(endings).toEqual([
    {
      how: 'refused',
      refusal: 'credentialWrong',
      wowzaSaid: 'null, {<struck-out>: "no <struck-out> <struck-out>\\n?reason=authfailed"}',
    },
  ]);
  // The first three entries are the openings; the session reports no close between them, only the
  // one before the ending.
  expect(told.slice(3)).toEqual(['close atOnce', 'ended']);
  // The user's name went out in full on the wire, but the log shows only <5>, the length of
  // "clerk".
  expect(lines).toContain('the connect was for app "council?authmod=adobe&user=<5>"');
  expect(lines.at(-1)).toMatch(/^ended: refused \(credentialWrong\).*connections made to Wowza 3/);
  const log = lines.join('\n');
  // The salt and the opaque value came from the server's challenge, and they too must stay out of
  // the log.
  for (const secret of [PASSWORD, encoded, response, 's4lt', '0p4que']) {
    expect(log).not.toContain(secret);
  }
});

type Harness = ReturnType<typeof startSession>;
const NOT_ACCEPTED = 'the connection ended before Wowza accepted the publish: ';

// Each row gives the steps that follow `begin` and the one ending they must lead to.
test.each<[string, (harness: Harness) => void, PublishEnding]>([
  [
    'a connection not made',
    ({ session }) => session.connectionFailed(`no\nway for ${PASSWORD}`),
    { how: 'notReached', why: 'could not connect: no\\nway for <struck-out>' },
  ],
  [
    'a certificate not believed',
    ({ session }) => session.certificateNotBelieved('expired'),
    {
      how: 'notReached',
      why: "could not connect: the server's certificate was not believed: expired",
    },
  ],
  [
    'another protocol',
    ({ session }) => {
      session.connectionOpened('');
      session.bytesReceived(serverHandshake(72));
    },
    { how: 'notReached', why: 'the answer was not RTMP: its version byte was 72' },
  ],
  [
    'silence',
    ({ session, shakeHands }) => {
      shakeHands();
      session.deadlinePassed('answer');
    },
    { how: 'notReached', why: 'no answer from Wowza' },
  ],
  [
    'bytes that cannot be read',
    ({ session, shakeHands }) => {
      shakeHands();
      // 0xc9 is 11 001001 in binary: the top two bits say that the chunk has no header of its own,
      // and the other six name chunk stream 9. Nothing came on that stream before, so there is no
      // header to reuse.
      session.bytesReceived(Uint8Array.of(0xc9));
    },
    {
      how: 'notReached',
      why: `${NOT_ACCEPTED}what Wowza sent could not be read: chunk stream 9 began without a full header`,
    },
  ],
  [
    'a refusal to FCPublish and then the close',
    ({ session, shakeHands, say }) => {
      shakeHands();
      say('_result', 1);
      // Transaction 3 is FCPublish. The ending must carry these words of the server as a refusal,
      // and not call the close a lost connection.
      say('_error', 3, null, 'in use');
      session.connectionClosed(null);
    },
    { how: 'refused', refusal: 'other', wowzaSaid: 'null, "in use"' },
  ],
  [
    'a stream that is none',
    ({ shakeHands, say }) => {
      shakeHands();
      say('_result', 1);
      // A stream number has to be whole, so 1.5 is a refusal even though the server answered with
      // `_result`.
      say('_result', 4, null, 1.5);
    },
    {
      how: 'refused',
      refusal: 'other',
      wowzaSaid: 'createStream was answered with no stream to publish on: null, 1.5',
    },
  ],
  [
    'another status about our publish',
    ({ shakeHands, say }) => {
      shakeHands();
      say('_result', 1);
      // Until the publish is sent, this status means nothing.
      say('onStatus', 0, null, amf0Object({ level: 'status', code: 'NetStream.Publish.Idle' }));
      // Zero is taken as a stream, unlike 1.5 above: the publish is sent, and the status after it
      // ends the attempt.
      say('_result', 4, null, 0);
      say('onStatus', 0, null, amf0Object({ level: 'status', code: 'NetStream.Publish.Idle' }));
    },
    {
      how: 'refused',
      refusal: 'other',
      wowzaSaid: 'null, {level: "status", code: "NetStream.Publish.Idle"}',
    },
  ],
  [
    'the stop',
    ({ session, shakeHands }) => {
      shakeHands();
      // Nothing is published yet, so the session ends at once and does not wait for an answer to
      // the stop.
      session.stop();
    },
    { how: 'stopped', wowzaAnsweredTheStop: false },
  ],
])('before acceptance the attempt ends by %s', (_, happen, ending) => {
  const harness = startSession();
  harness.session.begin();
  happen(harness);
  expect(harness.endings).toEqual([ending]);
  // The connection is closed before the ending is told, so whoever hears the ending finds nothing
  // left open.
  expect(harness.told.slice(-2)).toEqual(['close atOnce', 'ended']);
  expect(harness.deadlines).toEqual(new Set());
  const lines = harness.lines.length;
  // Events that come late must change nothing once the attempt is over; even a new line in the log
  // would fail the count below.
  harness.session.connectionClosed('late');
  harness.session.stop();
  harness.session.deadlinePassed('answer');
  expect(harness.lines).toHaveLength(lines);
});

test('a broadcast without a credential is told that it needs one', () => {
  const { session, shakeHands, say, endings, told } = startSession({ credential: null });
  session.begin();
  shakeHands();
  // Here the request for a credential is a plain string, not the description of an object as in
  // the exchange above; both must be understood.
  say('_error', 1, null, ASKS);
  expect(endings[0]).toMatchObject({ how: 'refused', refusal: 'credentialNeeded' });
  // With no credential there is nothing to answer with, so no second connection is made.
  expect(told.filter((what) => what === 'open')).toHaveLength(1);
});

test('a stop before the beginning opens and closes nothing', () => {
  const { session, told, endings } = startSession();
  session.stop();
  session.begin();
  expect(told).toEqual(['ended']);
  expect(endings).toEqual([{ how: 'stopped', wowzaAnsweredTheStop: false }]);
});

// The level does not decide: Connect.Closed loses the publish at the level "status", while
// Record.Failed leaves it going at the level "error".
test.each<[string, string, boolean]>([
  ['NetConnection.Connect.Closed', 'status', true],
  ['NetStream.Publish.BadName', 'error', true],
  ['NetStream.Unpublish.Success', 'status', false],
  ['NetStream.Record.Failed', 'error', false],
])('while publishing, %s at the level %s loses it: %s', (code, level, isLost) => {
  const { publish, say, endings } = startSession();
  publish();
  say('onStatus', 0, null, amf0Object({ level, code }));
  expect(endings).toEqual(
    isLost
      ? [{ how: 'lost', why: `Wowza sent onStatus: null, {level: "${level}", code: "${code}"}` }]
      : [],
  );
});

test('sound is written when the socket is clear, timed by its number, and the oldest is left out', () => {
  const harness = startSession();
  const { session, lines, setSocketIsClear } = harness;
  // Given before acceptance, so it is left out, and it is missing from the `framesNotSent` count
  // checked further down.
  session.send(frame(1));
  harness.publish();
  expect(lines.at(-1)).toBe('1 frames were given before Wowza accepted, and were left out');
  session.send(frame(10));
  setSocketIsClear(false);
  // Gives 96 frames, 13 to 108, to a socket that is not clear. 94 of them are kept, so 13 and 14
  // go as the last two arrive.
  for (let number = 13; number < 13 + 96; number += 1) session.send(frame(number));
  expect(lines.at(-1)).toBe(
    'the connection is behind: frames are being left out, beginning with number 13',
  );
  setSocketIsClear(true);
  session.socketIsClear();
  expect(lines.at(-1)).toBe('2 frames were left out, numbers 13 to 14');
  // 95 is frame 10 and the 94 that waited, 15 to 108.
  expect(session.counts()).toMatchObject({ framesSent: 95, framesNotSent: 2 });
  // Skips the eight messages before the sound configuration, which is therefore the first one
  // here.
  const sound = harness.sent().slice(8);
  expect(sound.map((one) => one.body[0])).toEqual(sound.map(() => 0xaf));
  expect(sound[0]?.body).toEqual(Buffer.of(0xaf, 0, 0x11, 0x88));
  expect(sound[1]).toMatchObject({ timestamp: 0, body: Buffer.of(0xaf, 1, 10) });
  // Time runs from frame 10, the first one sent, and follows the numbers, so gaps stay gaps. Frame
  // 15 is five frames later: 5 × 1024 samples at 48,000 a second is 106.67 ms, cut to 106.
  expect(sound[2]).toMatchObject({ timestamp: 106, body: Buffer.of(0xaf, 1, 15) });
});

test('the stop lets the waiting sound go, and leaves out what cannot', () => {
  const { session, publish, lines, setSocketIsClear, deadlines, commandsSent } = startSession();
  publish();
  setSocketIsClear(false);
  session.send(frame(0));
  session.send(frame(1));
  session.stop();
  // A frame given after the stop is neither queued nor counted: the line still says 2, and so does
  // the count at the end.
  session.send(frame(2));
  expect(lines.at(-1)).toBe('stop asked for, with 2 frames waiting');
  expect(deadlines).toEqual(new Set(['stopDrain']));
  session.deadlinePassed('stopDrain');
  expect(lines).toContain(
    '2 frames were still waiting when the time to let them go ran out: left out',
  );
  // Both commands are written although the socket is still not clear; only sound waits for that.
  expect(commandsSent().slice(-2)).toEqual([
    ['FCUnpublish', 6, null, 'room'],
    ['deleteStream', 7, null, 1],
  ]);
  expect(session.counts()).toMatchObject({ framesSent: 0, framesNotSent: 2 });
  // A second stop must not start the sequence again: the deadline for the answer stays the only
  // one.
  session.stop();
  expect(deadlines).toEqual(new Set(['stopAnswer']));
  session.deadlinePassed('stopAnswer');
  expect(lines.at(-2)).toBe('Wowza did not answer the stop in time');
  expect(lines.at(-1)).toBe(
    'ended: stopped, with no answer from Wowza to the stop; connections made to Wowza 1, sound frames sent 0, sound frames left out 2 (0 of them still waiting at the ending), ' +
      `bytes sent ${session.counts().bytesSent}, acknowledged never in 0 acknowledgements`,
  );
});

// Any one of these is enough, an error included, since each shows that the server has dealt with
// the stop.
test.each<[string, Amf0Value[]]>([
  ['an answer to FCUnpublish', ['_result', 6, null]],
  ['an error to deleteStream', ['_error', 7, null]],
  ['onFCUnpublish', ['onFCUnpublish', 0, null]],
  [
    'a status',
    ['onStatus', 0, null, amf0Object({ level: 'status', code: 'NetStream.Unpublish.Success' })],
  ],
])('Wowza answers the stop by %s, and the connection closes in order', (_, answer) => {
  const { session, publish, told, endings, lines, command } = startSession();
  publish();
  session.stop();
  // No sound was waiting, so the session has already sent its commands and now only waits for the
  // answer.
  expect(endings).toEqual([]);
  // What follows the answer in the same piece is still read, so the goodbye is logged before the
  // ending.
  session.bytesReceived(Buffer.concat([command(...answer), command('goodbye', 0)]));
  expect(endings).toEqual([{ how: 'stopped', wowzaAnsweredTheStop: true }]);
  expect(told.slice(-2)).toEqual(['close inOrder', 'ended']);
  expect(lines.at(-2)).toBe('received goodbye, transaction 0');
});

test('bytes are acknowledged in both directions, and pings answered', () => {
  const { session, publish, control, lines, sent, told } = startSession();
  publish();
  // Taken once, because receiving acknowledgements makes the session write nothing, and the figure
  // stays right for the checks below.
  const bytesSent = session.counts().bytesSent;
  session.bytesReceived(control(3, unsigned32(100)));
  // A figure that goes backwards counts as an acknowledgement but does not lower the 100 already
  // reached.
  session.bytesReceived(control(3, unsigned32(90)));
  expect(session.counts()).toMatchObject({ bytesAcknowledged: 100, acknowledgements: 2 });
  expect(lines.slice(-2)).toEqual([
    `acknowledgement 1: Wowza has received 100 of ${bytesSent} bytes sent; the longest gap between two was ${bytesSent} bytes sent`,
    "acknowledgement 2: Wowza's figure 90 is behind the count it had given, 100: not believed, and the count kept (this has happened 1 times)",
  ]);
  // One byte more than was sent cannot be true. The session says so in its log and still reports
  // the acknowledgement.
  session.bytesReceived(control(3, unsigned32(bytesSent + 1)));
  expect(lines.at(-1)).toContain(`Wowza has acknowledged ${bytesSent + 1} bytes, 1 more than`);
  expect(told.slice(-3)).toEqual(['acknowledged', 'acknowledged', 'acknowledged']);

  // A window applies to the very bytes that named it.
  session.bytesReceived(control(5, unsigned32(10)));
  // The message that set the window of 10 is itself longer than that with its header, so an
  // acknowledgement is due at once.
  expect(sent().at(-1)).toMatchObject({ chunkStreamId: 2, typeId: 3 });
  // With the window at 0, the last message written after the ping is its answer and not another
  // acknowledgement.
  session.bytesReceived(control(5, unsigned32(0)));
  // The first two bytes are the event, 6 for a ping and 7 for its answer; the four after them must
  // come back unchanged.
  session.bytesReceived(control(4, Uint8Array.of(0, 6, 1, 2, 3, 4)));
  expect(sent().at(-1)?.body).toEqual(Buffer.of(0, 7, 1, 2, 3, 4));
  expect(lines.at(-1)).toBe('received PingRequest 01020304, and answered it');
});

/** Stops from within one line of a publish that is then lost. */
function publishAndStopAtLine(stopAt: number) {
  let heard = 0;
  const harness = startSession({}, () => {
    heard += 1;
    // Calls back into the session while it is still in the middle of the step that wrote the line.
    // `heard` is at least 1 here, so a `stopAt` of 0 gives a run with no stop.
    if (heard === stopAt) harness.session.stop();
  });
  harness.publish();
  harness.session.send(frame(0));
  // Also finishes the runs that stopped after acceptance and would otherwise wait for the server's
  // answer.
  harness.session.connectionClosed(null);
  return { ...harness, heard };
}

test('a listener may stop the attempt from within any line that it is told', () => {
  // The run without a stop gives the number of lines, so lines added to the session later are
  // covered too.
  const lineCount = publishAndStopAtLine(0).heard;
  expect(lineCount).toBeGreaterThan(14);
  // Leaves out the last line, which tells of the ending itself: a stop from there comes too late
  // to change it.
  for (let stopAt = 1; stopAt < lineCount; stopAt += 1) {
    const { endings, told, lines } = publishAndStopAtLine(stopAt);
    expect(endings).toEqual([{ how: 'stopped', wowzaAnsweredTheStop: false }]);
    expect(told.at(-1)).toBe('ended');
    expect(lines.at(-1)).toMatch(/^ended: stopped/);
  }
});
