/**
 * What a publish session keeps for one connection to Wowza: its chunks, its transactions and its
 * acknowledgements. An attempt may make several connections, each with a fresh one of these.
 */
import type { ReceivedCommand } from './commands/rtmpCommands.ts';
import { inHexadecimal } from './outsideText.ts';
import type { PublishCounts } from './publishing.ts';
import { createAcknowledgedCount, createReceivedCount } from './wire/acknowledgements.ts';
import { joinBytes } from './wire/bytes.ts';
import { type ChunkReading, createChunkReader } from './wire/chunkReader.ts';
import { createChunkWriter } from './wire/chunkWriter.ts';
import {
  CLIENT_HANDSHAKE_BYTES,
  clientFirstBytes,
  readServerHandshake,
  SERVER_HANDSHAKE_BYTES,
  type ServerHandshake,
} from './wire/handshake.ts';
import {
  acknowledgementMessage,
  PING_REQUEST_EVENT,
  pingResponseMessage,
  type ProtocolControlReading,
  readProtocolControl,
  setChunkSizeMessage,
  windowAcknowledgementSizeMessage,
} from './wire/protocolControl.ts';
import { COMMAND_IN_AMF0, type RtmpMessage } from './wire/rtmpMessage.ts';

export type CommandName =
  | 'connect'
  | 'releaseStream'
  | 'FCPublish'
  | 'createStream'
  | 'publish'
  | 'FCUnpublish'
  | 'deleteStream';

export type SessionConnection = {
  /** Sends C0 and C1. */
  beginHandshake(randomPart: Uint8Array): void;
  /** Null until all of the server's handshake has come. */
  takeHandshake(bytes: Uint8Array): { handshake: ServerHandshake; rest: Uint8Array } | null;

  write(message: RtmpMessage): void;
  /** Tells Wowza the new size, and writes with it from then on. */
  setChunkSize(bytes: number): void;
  askForAcknowledgements(windowBytes: number): void;
  sendCommand(
    name: CommandName,
    bodyOf: (transactionId: number) => Uint8Array,
    messageStreamId?: number,
  ): void;

  read(bytes: Uint8Array): ChunkReading;
  /** Called after the messages in those bytes are taken, as one of them may set the window. */
  acknowledge(bytesRead: number): void;
  /** Which command an answer is to. Each command is answered once. */
  commandAnsweredBy(answer: ReceivedCommand): CommandName | null;
  takeProtocolControl(message: RtmpMessage): ProtocolControlReading;

  counts(): Pick<PublishCounts, 'bytesSent' | 'bytesAcknowledged' | 'acknowledgements'>;
};

const COMMAND_CHUNK_STREAM = 3;
const PUBLISH_CHUNK_STREAM = 8;
/** Used by commands that concern the connection and not our stream. */
const CONNECTION_MESSAGE_STREAM = 0;

/** Wowza acknowledges about twice a second. */
const ACKNOWLEDGEMENTS_BETWEEN_LOG_LINES = 30;

/**
 * A server that sends messages without end would leave this process no time to record the room, so
 * it may send only so many: these at once, and more with every byte that it is sent.
 */
const MESSAGES_TAKEN_AT_ONCE = 10_000;
const BYTES_SENT_FOR_ONE_MORE = 200;

export function createSessionConnection(
  writeBytes: (bytes: Uint8Array) => void,
  log: (line: string) => void,
): SessionConnection {
  const reader = createChunkReader();
  const writer = createChunkWriter();
  const received = createReceivedCount();
  const acknowledged = createAcknowledgedCount();
  const waitingOn = new Map<number, CommandName>();
  let randomPartSent: Uint8Array = new Uint8Array(0);
  let serverHandshakeSoFar: Uint8Array = new Uint8Array(0);
  let bytesSent = 0;
  let bytesSentAtTheLastRead = 0;
  let messagesToTake = MESSAGES_TAKEN_AT_ONCE;
  let nextTransaction = 1;
  let figuresThatWentBack = 0;
  let moreAcknowledgedThanSentWasLogged = false;

  function write(message: RtmpMessage): void {
    const chunks = writer.chunksOf(message);
    bytesSent += chunks.length;
    writeBytes(chunks);
  }

  function takeAcknowledgement(figure: number): void {
    const countBefore = acknowledged.bytesAcknowledged();
    const taken = acknowledged.acknowledged(figure, bytesSent);
    const count = acknowledged.bytesAcknowledged();
    const number = acknowledged.acknowledgements();
    if (taken === 'wentBack') {
      figuresThatWentBack += 1;
      if (isLogged(figuresThatWentBack)) {
        log(
          `acknowledgement ${number}: Wowza's figure ${figure} is behind the count it had given, ${countBefore ?? 'none'}: not believed, and the count kept (this has happened ${figuresThatWentBack} times)`,
        );
      }
    } else if (isLogged(number)) {
      log(
        `acknowledgement ${number}: Wowza has received ${count} of ${bytesSent} bytes sent; the longest gap between two was ${acknowledged.longestGapInBytesSent()} bytes sent`,
      );
    }
    if (count !== null && count > bytesSent && !moreAcknowledgedThanSentWasLogged) {
      moreAcknowledgedThanSentWasLogged = true;
      log(
        `Wowza has acknowledged ${count} bytes, ${count - bytesSent} more than the ${bytesSent} sent since the handshake (the handshake this publisher sent is ${CLIENT_HANDSHAKE_BYTES} bytes); this is logged once`,
      );
    }
  }

  return {
    beginHandshake(randomPart) {
      randomPartSent = randomPart;
      writeBytes(clientFirstBytes(randomPart));
    },
    takeHandshake(bytes) {
      const soFar = joinBytes([serverHandshakeSoFar, bytes]);
      serverHandshakeSoFar = soFar;
      if (soFar.length < SERVER_HANDSHAKE_BYTES) return null;
      return {
        handshake: readServerHandshake(soFar, randomPartSent),
        rest: soFar.subarray(SERVER_HANDSHAKE_BYTES),
      };
    },

    write,
    setChunkSize(bytes) {
      write(setChunkSizeMessage(bytes));
      writer.setChunkSize(bytes);
      log(`sent Set Chunk Size: ${bytes} bytes`);
    },
    askForAcknowledgements(windowBytes) {
      write(windowAcknowledgementSizeMessage(windowBytes));
      log(`sent Window Acknowledgement Size: ${windowBytes} bytes`);
    },
    sendCommand(name, bodyOf, messageStreamId = CONNECTION_MESSAGE_STREAM) {
      const transactionId = nextTransaction;
      nextTransaction += 1;
      waitingOn.set(transactionId, name);
      write({
        chunkStreamId: name === 'publish' ? PUBLISH_CHUNK_STREAM : COMMAND_CHUNK_STREAM,
        typeId: COMMAND_IN_AMF0,
        messageStreamId,
        timestamp: 0,
        body: bodyOf(transactionId),
      });
      log(`sent ${name}, transaction ${transactionId}`);
    },

    read(bytes) {
      const reading = reader.read(bytes);
      const earned = (bytesSent - bytesSentAtTheLastRead) / BYTES_SENT_FOR_ONE_MORE;
      bytesSentAtTheLastRead = bytesSent;
      messagesToTake = Math.min(messagesToTake + earned, MESSAGES_TAKEN_AT_ONCE);
      messagesToTake -= reading.messages.length;
      if (messagesToTake >= 0) return reading;
      return { messages: [], fault: 'it sends messages without end' };
    },
    acknowledge(bytesRead) {
      const figure = received.received(bytesRead);
      if (figure !== null) write(acknowledgementMessage(figure));
    },
    commandAnsweredBy({ transactionId }) {
      if (transactionId === null) return null;
      const command = waitingOn.get(transactionId) ?? null;
      waitingOn.delete(transactionId);
      return command;
    },
    takeProtocolControl(message) {
      const reading = readProtocolControl(message);
      switch (reading.kind) {
        case 'setChunkSize':
          // This is only for the log: the reader has acted on it already, as on an Abort.
          log(`received Set Chunk Size: ${reading.chunkSize} bytes`);
          break;
        case 'abort':
          log(`received Abort for chunk stream ${reading.chunkStreamId}`);
          break;
        case 'acknowledgement':
          takeAcknowledgement(reading.bytesReceived);
          break;
        case 'windowAcknowledgementSize':
          received.setWindow(reading.windowBytes);
          log(`received Window Acknowledgement Size: ${reading.windowBytes} bytes`);
          break;
        case 'setPeerBandwidth':
          log(
            `received Set Peer Bandwidth: ${reading.windowBytes} bytes, limit type ${reading.limitType ?? 'none'}`,
          );
          break;
        case 'userControl': {
          const data = inHexadecimal(reading.data);
          if (reading.event === PING_REQUEST_EVENT) {
            write(pingResponseMessage(reading.data));
            log(`received PingRequest ${data}, and answered it`);
          } else {
            log(`received user control event ${reading.event}, data ${data}`);
          }
          break;
        }
        case 'cutShort':
          log(
            `received a protocol control message of type ${reading.typeId} cut short at ${reading.length} bytes`,
          );
          break;
      }
      return reading;
    },

    counts: () => ({
      bytesSent,
      bytesAcknowledged: acknowledged.bytesAcknowledged(),
      acknowledgements: acknowledged.acknowledgements(),
    }),
  };
}

/** True for the first time, and then for one in thirty. */
function isLogged(times: number): boolean {
  return times === 1 || times % ACKNOWLEDGEMENTS_BETWEEN_LOG_LINES === 0;
}
