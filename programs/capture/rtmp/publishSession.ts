/**
 * One attempt to publish the sound to Wowza, as a machine without a socket, a timer or a clock:
 * bytes and events go in, and bytes to write and other effects come out. The same machine runs
 * under TCP, under TLS, through a proxy's tunnel and in the tests.
 *
 * `STAGES` lists the stages of an attempt in their order, and what the owner, the connection and
 * the clock do in each. Before Wowza accepts the publish, an error from it ends the attempt, unless
 * it asks for the credential. An error to releaseStream or FCPublish is only kept, as the reason
 * should the connection break. After the acceptance, a status that says that the publish is over
 * counts as a broken connection.
 *
 * Wowza may send protocol control at any time after the handshake. Whatever else it says out of its
 * turn is logged and passed over.
 */
import type { PublishAddress, PublishCredential } from '../../../protocol/captureProtocol.ts';
import { formsOfASecret, strikeOutSecrets } from '../../shared/secrets.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import type { Amf0Value } from './commands/amf0.ts';
import {
  CLIENT_CHALLENGE_BYTES,
  clientChallengeFrom,
  type CredentialGiven,
  meaningOfRefusal,
  nextStepOfTheExchange,
  saysTheCredentialIsWrong,
  strikeOutExchangeValues,
} from './commands/credentialExchange.ts';
import {
  connectCommand,
  createStreamCommand,
  deleteStreamCommand,
  describeArguments,
  describeCommand,
  fcPublishCommand,
  fcUnpublishCommand,
  publishCommand,
  readCommand,
  type ReceivedCommand,
  releaseStreamCommand,
  statusIn,
  wordsIn,
} from './commands/rtmpCommands.ts';
import { metadataBody, sequenceHeaderBody } from './media/audioMessages.ts';
import { createSoundSender } from './media/soundSender.ts';
import { createVideoSender } from './media/videoSender.ts';
import { shownSafely } from './outsideText.ts';
import {
  describeEnding,
  type PictureCounts,
  type PictureFormat,
  type PictureMessage,
  type PublishCounts,
  type PublishEnding,
  type PublisherListener,
} from './publishing.ts';
import { createSessionConnection } from './sessionConnection.ts';
import { VALUES_IN_32_BITS } from './wire/bytes.ts';
import { clientSecondBytes, RANDOM_BYTES_IN_A_BLOCK, RTMP_VERSION } from './wire/handshake.ts';
import { isProtocolControl } from './wire/protocolControl.ts';
import {
  AUDIO,
  COMMAND_IN_AMF0,
  DATA_IN_AMF0,
  type RtmpMessage,
  VIDEO,
} from './wire/rtmpMessage.ts';

export type PublishSessionSettings = {
  address: PublishAddress;
  /** Null for an application that asks for none. */
  credential: PublishCredential | null;
  /** How often Wowza is asked to acknowledge; 0 asks for nothing. */
  acknowledgementWindowBytes: number;
  /** The timestamp of the first sound frame sent. */
  firstFrameMilliseconds: number;
  /** Cryptographically random. */
  randomBytes(count: number): Uint8Array;
  video?: PictureFormat | undefined;
};

/**
 * "answer" runs until Wowza accepts; at a stop, "stopDrain" runs while frames wait, then
 * "stopAnswer".
 */
export type PublishDeadline = 'answer' | 'stopDrain' | 'stopAnswer';

/** What the session asks of the layer that holds the connection. Each call returns at once. */
export type PublishSessionEffects = PublisherListener & {
  /** Drops whatever connection there still is, at once, and opens a new one. */
  openConnection(): void;
  /** "inOrder" lets Wowza close its side first. */
  closeConnection(how: 'inOrder' | 'atOnce'): void;
  write(bytes: Uint8Array): void;
  /** After a false, `socketIsClear` follows, unless there is no open connection at all. */
  nothingOfOursIsUnwritten(): boolean;
  startDeadline(deadline: PublishDeadline): void;
  /** A deadline that isn't running is left alone. */
  cancelDeadline(deadline: PublishDeadline): void;
};

/** Every operation may be called in every stage: where it does not apply, it does nothing. */
export type PublishSession = {
  begin(): void;
  send(frame: SoundFrame): void;
  stop(): void;
  counts(): PublishCounts;
  sendVideo(message: PictureMessage): void;
  videoCounts(): PictureCounts;

  /** `what` is the layer's words for the connection: address, TLS version, way. */
  connectionOpened(what: string): void;
  connectionFailed(error: string | null): void;
  certificateNotBelieved(reason: string): void;
  bytesReceived(bytes: Uint8Array): void;
  /** Only for a connection that had opened. */
  connectionClosed(error: string | null): void;
  /** The connection has passed every byte of ours on to the system. */
  socketIsClear(): void;
  deadlinePassed(deadline: PublishDeadline): void;
};

type Refusal = Extract<PublishEnding, { how: 'refused' }>;

type Stage =
  | 'notBegun'
  | 'connecting'
  | 'handshake'
  | 'connectSent'
  | 'streamAsked'
  | 'publishSent'
  | 'publishing'
  | 'lettingTheQueueGo'
  | 'stopSaid'
  | 'ended';

type StageRules = {
  /** Null for a stage that only the end can follow. The end can follow every stage. */
  readonly next: Stage | null;
  readonly reads: 'nothing' | 'theHandshake' | 'chunks';
  /**
   * "tooEarly": a stop ends the attempt at once. "notTaken": the attempt is stopping, and another
   * stop does nothing.
   */
  readonly frames: 'tooEarly' | 'taken' | 'notTaken';
  /** How the attempt ends when the connection breaks. */
  readonly breaksAs: 'notReached' | 'lost' | 'stopped' | null;
  /** The time limit that ends the stage. */
  readonly deadline: PublishDeadline | null;
};

const BEFORE_ACCEPTANCE = {
  reads: 'chunks',
  frames: 'tooEarly',
  breaksAs: 'notReached',
  deadline: 'answer',
} as const;
const STOPPING = { reads: 'chunks', frames: 'notTaken', breaksAs: 'stopped' } as const;
const NOTHING_GOES_ON = { reads: 'nothing', breaksAs: null, deadline: null } as const;

const STAGES: Readonly<Record<Stage, StageRules>> = {
  notBegun: { ...NOTHING_GOES_ON, next: 'connecting', frames: 'tooEarly' },
  /** Until the connection opens. */
  connecting: { ...BEFORE_ACCEPTANCE, next: 'handshake', reads: 'nothing' },
  /** C0 and C1 are sent, until the server's whole handshake has come. */
  handshake: { ...BEFORE_ACCEPTANCE, next: 'connectSent', reads: 'theHandshake' },
  /**
   * Until Wowza accepts the connect. If it wants the credential, the next connection begins, twice
   * at most.
   */
  connectSent: { ...BEFORE_ACCEPTANCE, next: 'streamAsked' },
  /** releaseStream, FCPublish and createStream are sent, until Wowza gives a stream to publish on. */
  streamAsked: { ...BEFORE_ACCEPTANCE, next: 'publishSent' },
  /** Until Wowza says NetStream.Publish.Start. */
  publishSent: { ...BEFORE_ACCEPTANCE, next: 'publishing' },
  /** Until the owner stops. */
  publishing: {
    next: 'lettingTheQueueGo',
    reads: 'chunks',
    frames: 'taken',
    breaksAs: 'lost',
    deadline: null,
  },
  /** Until no frame waits. */
  lettingTheQueueGo: { ...STOPPING, next: 'stopSaid', deadline: 'stopDrain' },
  /** FCUnpublish and deleteStream are sent, until Wowza answers either. */
  stopSaid: { ...STOPPING, next: null, deadline: 'stopAnswer' },
  ended: { ...NOTHING_GOES_ON, next: null, frames: 'notTaken' },
};

/** Every message but a long picture fits in one chunk of this size. */
const OUR_CHUNK_SIZE = 4096;
const SOUND_CHUNK_STREAM = 4;
const PICTURE_CHUNK_STREAM = 6;

const PUBLISH_STARTED = 'NetStream.Publish.Start';
const PUBLISH_CODES = 'NetStream.Publish.';
const UNPUBLISH_CODES = 'NetStream.Unpublish.';
const UNPUBLISH_SUCCEEDED = 'NetStream.Unpublish.Success';
const CONNECTION_CLOSED = 'NetConnection.Connect.Closed';
const ERROR_LEVEL = 'error';

export function createPublishSession(
  settings: PublishSessionSettings,
  effects: PublishSessionEffects,
): PublishSession {
  const { address, credential, firstFrameMilliseconds, video } = settings;
  const { streamName } = address;

  let stage: Stage = 'notBegun';
  let connectionsMade = 0;
  let credentialGiven: CredentialGiven = 'nothing';
  /** What the credential exchange puts after the application. */
  let connectQuery = '';
  const secrets = credential === null ? [] : formsOfASecret(credential.password);
  const typesLogged = new Set<number>();
  let framesGivenBeforeAcceptance = 0;
  let wowzaAnsweredTheStop = false;
  let lastCounts: PublishCounts | null = null;

  // These three begin again with each connection.
  let connection = createSessionConnection(write, log);
  let messageStreamId = 0;
  let refusalHeld: Refusal | null = null;

  const sound = createSoundSender({
    firstFrameMilliseconds,
    socketIsClear: () => effects.nothingOfOursIsUnwritten(),
    writeAudio: (timestamp, body) => writeSound(AUDIO, timestamp, body),
    log,
  });
  const picture =
    video === undefined
      ? null
      : createVideoSender({
          firstFrameMilliseconds,
          firstSoundMilliseconds: () => sound.firstSoundMilliseconds(),
          writeVideo: (timestamp, body) =>
            connection.write({
              chunkStreamId: PICTURE_CHUNK_STREAM,
              typeId: VIDEO,
              messageStreamId,
              timestamp,
              body,
            }),
          log,
        });

  // A listener may end the attempt from within any call to it, after which the step that called it
  // goes on. So nothing is written, logged or moved on once the attempt has ended.

  function write(bytes: Uint8Array): void {
    if (stage !== 'ended') effects.write(bytes);
  }

  function log(line: string): void {
    if (stage !== 'ended') effects.log(line);
  }

  function moveOn(): void {
    stage = STAGES[stage].next ?? stage;
  }

  function isIn(...stages: Stage[]): boolean {
    return stages.includes(stage);
  }

  function isBeforeAcceptance(): boolean {
    return STAGES[stage].breaksAs === 'notReached';
  }

  function writeSound(typeId: number, timestamp: number, body: Uint8Array): void {
    connection.write({
      chunkStreamId: SOUND_CHUNK_STREAM,
      typeId,
      messageStreamId,
      timestamp,
      body,
    });
  }

  /**
   * Secrets are struck out first, as the later steps change the text and would hide a secret. The
   * cut comes last, as half a secret would not be found.
   */
  function fromOutside(text: string): string {
    return shownSafely(strikeOutExchangeValues(strikeOutSecrets(text, secrets)));
  }

  function wowzaSaid(command: ReceivedCommand): string {
    return describeArguments(command.arguments, fromOutside);
  }

  // Connecting.

  function openNextConnection(): void {
    if (stage === 'ended') return;
    connectionsMade += 1;
    connection = createSessionConnection(write, log);
    messageStreamId = 0;
    refusalHeld = null;
    stage = 'connecting';
    effects.openConnection();
  }

  function takeHandshake(bytes: Uint8Array): void {
    const whole = connection.takeHandshake(bytes);
    if (whole === null) return;
    const { version, serverBlock, echoedOurRandomPart } = whole.handshake;
    if (version !== RTMP_VERSION) {
      end({
        how: 'notReached',
        why: `the answer was not RTMP: its version byte was ${version}`,
      });
      return;
    }
    write(clientSecondBytes(serverBlock));
    log(
      echoedOurRandomPart
        ? 'handshake done; S2 gave back our random bytes'
        : 'handshake done; S2 did not give back our random bytes',
    );
    const app = address.application + connectQuery;
    const tcUrl = `${address.insideTls ? 'rtmps' : 'rtmp'}://${address.host}:${address.port}/${app}`;
    connection.sendCommand('connect', () => connectCommand(app, tcUrl));
    log(`the connect was for app "${strikeOutExchangeValues(app)}"`);
    moveOn();
    takeChunks(whole.rest);
  }

  function connectWasAccepted(): void {
    connection.setChunkSize(OUR_CHUNK_SIZE);
    if (settings.acknowledgementWindowBytes !== 0) {
      connection.askForAcknowledgements(settings.acknowledgementWindowBytes);
    }
    connection.sendCommand('releaseStream', (id) => releaseStreamCommand(id, streamName));
    connection.sendCommand('FCPublish', (id) => fcPublishCommand(id, streamName));
    connection.sendCommand('createStream', createStreamCommand);
    moveOn();
  }

  function connectWasRefused(command: ReceivedCommand): void {
    const next = nextStepOfTheExchange(
      meaningOfRefusal(wordsIn(command)),
      credential,
      credentialGiven,
      () => clientChallengeFrom(settings.randomBytes(CLIENT_CHALLENGE_BYTES)),
    );
    if (next.step === 'refuse') {
      end({ how: 'refused', refusal: next.refusal, wowzaSaid: wowzaSaid(command) });
      return;
    }
    if (next.response !== null) secrets.push(...formsOfASecret(next.response));
    connectQuery = next.query;
    credentialGiven = next.given;
    openNextConnection();
  }

  function createStreamWasAnswered(command: ReceivedCommand): void {
    const [, streamId] = command.arguments;
    if (!isMessageStreamId(streamId)) {
      end({
        how: 'refused',
        refusal: 'other',
        wowzaSaid: `createStream was answered with no stream to publish on: ${wowzaSaid(command)}`,
      });
      return;
    }
    messageStreamId = streamId;
    connection.sendCommand('publish', (id) => publishCommand(id, streamName), messageStreamId);
    moveOn();
  }

  function publishWasAccepted(): void {
    moveOn();
    effects.cancelDeadline('answer');
    writeSound(DATA_IN_AMF0, 0, metadataBody(video));
    writeSound(AUDIO, 0, sequenceHeaderBody());
    picture?.accepted();
    log('Wowza accepted the publish; sent the metadata and the AudioSpecificConfig');
    if (framesGivenBeforeAcceptance > 0) {
      log(
        `${framesGivenBeforeAcceptance} frames were given before Wowza accepted, and were left out`,
      );
    }
    effects.accepted();
  }

  // What Wowza sends.

  function takeChunks(bytes: Uint8Array): void {
    if (bytes.length === 0 || isIn('ended')) return;
    const { messages, fault } = connection.read(bytes);
    for (const message of messages) {
      takeMessage(message);
      // An attempt that is over, or has gone on to its next connection, needs none of the rest.
      if (isIn('ended', 'connecting')) return;
    }
    connection.acknowledge(bytes.length);
    if (fault !== null) connectionBroke(`what Wowza sent could not be read: ${fault}`);
    // The attempt ends only now, so that every message that came with the answer has its log line.
    if (isIn('stopSaid') && wowzaAnsweredTheStop) endStopped();
  }

  function takeMessage(message: RtmpMessage): void {
    const { typeId, body } = message;
    if (isProtocolControl(typeId)) {
      const { kind } = connection.takeProtocolControl(message);
      if (kind === 'acknowledgement' && !isIn('ended')) effects.acknowledged(counts());
    } else if (typeId === COMMAND_IN_AMF0) {
      takeCommand(body);
    } else if (!typesLogged.has(typeId)) {
      typesLogged.add(typeId);
      log(
        `received a message of type ${typeId}, ${body.length} bytes: skipped, and not logged again`,
      );
    }
  }

  function takeCommand(body: Uint8Array): void {
    const command = readCommand(body);
    if (command === null) {
      log(`received a command of ${body.length} bytes that does not begin with a name: skipped`);
      return;
    }
    log(`received ${describeCommand(command, fromOutside)}`);
    if (command.name === '_result' || command.name === '_error') takeAnswer(command);
    else if (command.name === 'onStatus') takeStatus(command);
    else if (command.name === 'onFCUnpublish' && isIn('stopSaid')) wowzaAnsweredTheStop = true;
  }

  function takeAnswer(command: ReceivedCommand): void {
    const isRefusal = command.name === '_error';
    const answered = connection.commandAnsweredBy(command);
    switch (answered) {
      case 'connect':
        if (isRefusal) connectWasRefused(command);
        else connectWasAccepted();
        break;
      case 'createStream':
        if (isRefusal) end(refusedBy(command));
        else createStreamWasAnswered(command);
        break;
      case 'releaseStream':
      case 'FCPublish':
        // Some servers refuse these and then take the publish all the same.
        if (isRefusal && isBeforeAcceptance()) refusalHeld = refusedBy(command);
        break;
      case 'FCUnpublish':
      case 'deleteStream':
        // Either answer shows that Wowza read the stop.
        wowzaAnsweredTheStop = true;
        break;
      case 'publish':
      case null:
        if (isRefusal && isBeforeAcceptance()) end(refusedBy(command));
        break;
    }
  }

  function refusedBy(command: ReceivedCommand): Refusal {
    const refusal = saysTheCredentialIsWrong(wordsIn(command)) ? 'credentialWrong' : 'other';
    return { how: 'refused', refusal, wowzaSaid: wowzaSaid(command) };
  }

  function takeStatus(command: ReceivedCommand): void {
    const status = statusIn(command);
    const code = status?.code ?? '';
    const isAnError = status?.level === ERROR_LEVEL;
    if (isBeforeAcceptance()) {
      const isAboutOurPublish = isIn('publishSent') && code.startsWith(PUBLISH_CODES);
      if (isAboutOurPublish && code === PUBLISH_STARTED) publishWasAccepted();
      else if (isAboutOurPublish || isAnError) end(refusedBy(command));
    } else if (isIn('stopSaid')) {
      if (code === UNPUBLISH_SUCCEEDED) wowzaAnsweredTheStop = true;
    } else if (saysThePublishIsOver(code, isAnError)) {
      connectionBroke(`Wowza sent onStatus: ${wowzaSaid(command)}`);
    }
  }

  // The sound, and the picture beside it.

  function writeWaitingFrames(): void {
    if (!isIn('publishing', 'lettingTheQueueGo')) return;
    while (picture !== null && picture.waiting() > 0 && effects.nothingOfOursIsUnwritten()) {
      const nextSound = sound.nextTimestamp() ?? Infinity;
      if ((picture.nextTimestamp() ?? 0) < nextSound) picture.writeOne();
      else sound.writeOne();
    }
    sound.writeWhatCanGo();
    if (isIn('lettingTheQueueGo') && sound.waiting() === 0) sayTheStreamIsOver();
  }

  function counts(): PublishCounts {
    return (
      lastCounts ?? {
        framesSent: sound.framesSent(),
        framesNotSent: sound.framesNotSent(),
        ...connection.counts(),
      }
    );
  }

  function videoCounts(): PictureCounts {
    return picture?.counts() ?? { framesSent: 0, framesNotSent: 0, headersSent: 0 };
  }

  // The stop and the ending.

  function stop(): void {
    const { frames } = STAGES[stage];
    if (frames === 'tooEarly') endStopped();
    if (frames !== 'taken') return;
    moveOn();
    if (picture !== null && picture.leaveOutWhatWaits() > 0) {
      log('picture frames still waiting at the stop were left out');
    }
    const waiting = sound.waiting();
    log(`stop asked for, with ${waiting} frames waiting`);
    if (waiting > 0) effects.startDeadline('stopDrain');
    writeWaitingFrames();
  }

  function sayTheStreamIsOver(): void {
    effects.cancelDeadline('stopDrain');
    connection.sendCommand('FCUnpublish', (id) => fcUnpublishCommand(id, streamName));
    connection.sendCommand('deleteStream', (id) => deleteStreamCommand(id, messageStreamId));
    moveOn();
    effects.startDeadline('stopAnswer');
  }

  function connectionBroke(why: string): void {
    switch (STAGES[stage].breaksAs) {
      case 'notReached':
        // The refusal is the better reason: it may be final, while a server that was not reached is
        // tried again.
        end(
          refusalHeld ?? {
            how: 'notReached',
            why: `the connection ended before Wowza accepted the publish: ${why}`,
          },
        );
        break;
      case 'lost':
        end({ how: 'lost', why });
        break;
      case 'stopped':
        log(`the connection ended while stopping: ${why}`);
        endStopped();
        break;
      case null:
    }
  }

  function endStopped(): void {
    end({ how: 'stopped', wowzaAnsweredTheStop });
  }

  /** The one way out of every attempt. */
  function end(ending: PublishEnding): void {
    if (isIn('ended')) return;
    const hadBegun = !isIn('notBegun');
    sound.logFramesLeftOut();
    const soundWaiting = sound.leaveOutWhatWaits();
    const pictureWaiting = picture?.leaveOutWhatWaits() ?? 0;
    const last = counts();
    lastCounts = last;
    stage = 'ended';
    if (hadBegun) {
      effects.cancelDeadline('answer');
      effects.cancelDeadline('stopDrain');
      effects.cancelDeadline('stopAnswer');
      // An orderly close waits for Wowza, so it is used only when Wowza has just answered.
      const inOrder = ending.how === 'stopped' && ending.wowzaAnsweredTheStop;
      effects.closeConnection(inOrder ? 'inOrder' : 'atOnce');
    }
    const pictures = videoCounts();
    effects.log(
      [
        `ended: ${describeEnding(ending)}; connections made to Wowza ${connectionsMade}`,
        `sound frames sent ${last.framesSent}`,
        `sound frames left out ${last.framesNotSent} (${soundWaiting} of them still waiting at the ending)`,
        ...(picture === null
          ? []
          : [
              `picture frames sent ${pictures.framesSent}`,
              `picture frames left out ${pictures.framesNotSent} (${pictureWaiting} of them still waiting at the ending)`,
            ]),
        `bytes sent ${last.bytesSent}`,
        `acknowledged ${last.bytesAcknowledged ?? 'never'} in ${last.acknowledgements} acknowledgements`,
      ].join(', '),
    );
    effects.ended(ending);
  }

  return {
    begin() {
      if (!isIn('notBegun')) return;
      effects.startDeadline('answer');
      openNextConnection();
    },
    send(frame) {
      const { frames } = STAGES[stage];
      if (frames === 'taken') sound.give(frame);
      else if (frames === 'tooEarly') framesGivenBeforeAcceptance += 1;
    },
    sendVideo(message) {
      const { frames } = STAGES[stage];
      if (picture === null || frames === 'notTaken') return;
      picture.give(message, frames === 'taken');
      writeWaitingFrames();
    },
    stop,
    counts,
    videoCounts,

    connectionOpened(what) {
      if (!isIn('connecting')) return;
      const randomPart = settings.randomBytes(RANDOM_BYTES_IN_A_BLOCK);
      log(`connection ${connectionsMade} of this attempt is open: ${what}`);
      moveOn();
      connection.beginHandshake(randomPart);
    },
    connectionFailed(error) {
      if (!isIn('connecting')) return;
      const why = error === null ? 'the connection closed' : fromOutside(error);
      end({ how: 'notReached', why: `could not connect: ${why}` });
    },
    certificateNotBelieved(reason) {
      if (!isIn('connecting')) return;
      end({
        how: 'notReached',
        why: `could not connect: the server's certificate was not believed: ${fromOutside(reason)}`,
      });
    },
    bytesReceived(bytes) {
      const { reads } = STAGES[stage];
      if (reads === 'theHandshake') takeHandshake(bytes);
      else if (reads === 'chunks') takeChunks(bytes);
    },
    connectionClosed(error) {
      connectionBroke(error === null ? 'Wowza closed the connection' : fromOutside(error));
    },
    socketIsClear: writeWaitingFrames,
    deadlinePassed(deadline) {
      if (STAGES[stage].deadline !== deadline) return;
      if (deadline === 'answer') {
        end({ how: 'notReached', why: 'no answer from Wowza' });
      } else if (deadline === 'stopDrain') {
        const count = sound.leaveOutWhatWaits();
        log(`${count} frames were still waiting when the time to let them go ran out: left out`);
        sayTheStreamIsOver();
      } else {
        log('Wowza did not answer the stop in time');
        endStopped();
      }
    },
  };
}

/** A message stream's id has four bytes on the wire. */
function isMessageStreamId(value: Amf0Value): value is number {
  return Number.isInteger(value) && Number(value) >= 0 && Number(value) < VALUES_IN_32_BITS;
}

function saysThePublishIsOver(code: string, isAnError: boolean): boolean {
  const isAboutTheStream = code.startsWith(PUBLISH_CODES) || code.startsWith(UNPUBLISH_CODES);
  return code === CONNECTION_CLOSED || (isAboutTheStream && isAnError);
}
