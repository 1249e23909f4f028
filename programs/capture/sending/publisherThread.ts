/**
 * Starts the sending thread, and hands out publishers whose work is done there. A thread that dies
 * ends the attempts that it held, and the next attempt starts another.
 */
import { existsSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { messageOf } from '../../shared/errors.ts';
import type { PublishAddress, PublishCredential } from '../../../protocol/captureProtocol.ts';
import type { PublisherOptions } from '../rtmp/publisherOptions.ts';
import type {
  PublishCounts,
  PublishEnding,
  Publisher,
  PublisherListener,
} from '../rtmp/publishing.ts';
import type {
  FrameToTheThread,
  MessageFromAPublisher,
  MessageFromTheThread,
  MessageToTheThread,
} from './sendingThread.ts';

export type MakePublisher = (
  address: PublishAddress,
  credential: PublishCredential | null,
  listener: PublisherListener,
  options: PublisherOptions,
) => Publisher;

export type PublisherThread = {
  makePublisher: MakePublisher;
  /** Done once the thread has ended, if there was one. */
  end(): Promise<void>;
};

/** An attempt that has begun and not ended, which the thread's messages are for. */
type Handle = {
  take(message: MessageFromAPublisher): void;
  theThreadIsGone(why: string): void;
};

export const NOTHING_COUNTED: PublishCounts = {
  framesSent: 0,
  framesNotSent: 0,
  bytesSent: 0,
  bytesAcknowledged: null,
  acknowledgements: 0,
};

/** Starts no thread yet: the first publisher that begins does. */
export function startPublisherThread(
  log: (line: string) => void,
  threadsModule: URL = theThreadsModule(),
): PublisherThread {
  let thread: Worker | null = null;
  /** The thread that was told to end. Its exit code is no different from that of one that died. */
  let toldToEnd: Worker | null = null;
  let lastPublisherId = 0;
  const handles = new Map<number, Handle>();

  function post(message: MessageToTheThread, moved: ArrayBuffer[] = []): void {
    thread ??= startTheThread();
    thread.postMessage(message, moved);
  }

  function startTheThread(): Worker {
    const started = new Worker(threadsModule);
    const takeTheEnd = (how: string) => {
      // A failed thread also exits, when another may already have taken its place.
      if (thread !== started) return;
      thread = null;
      const why = `the sending thread is gone: ${how}`;
      log(why);
      // The handles are taken out first: whoever is told of an ending may stop another attempt, or
      // begin the next.
      const orphans = [...handles.values()];
      handles.clear();
      for (const handle of orphans) handle.theThreadIsGone(why);
    };
    started.on('message', (message: MessageFromTheThread) => {
      if (message.kind === 'trusted') log(`the sending thread is ${message.line}`);
      else handles.get(message.publisherId)?.take(message);
    });
    started.on('error', (error) => takeTheEnd(`it failed: ${messageOf(error)}`));
    started.on('exit', (code) =>
      takeTheEnd(toldToEnd === started ? 'it was told to end' : `it ended with code ${code}`),
    );
    log(`the sending thread is started (thread ${started.threadId})`);
    return started;
  }

  return {
    makePublisher(address, credential, listener, options) {
      lastPublisherId += 1;
      const publisherId = lastPublisherId;
      let counts = NOTHING_COUNTED;
      let begun = false;
      let accepted = false;
      let stopAsked = false;
      let framesGiven = 0;
      let framesToPost: FrameToTheThread[] = [];

      function postTheFrames(): void {
        const frames = framesToPost;
        framesToPost = [];
        if (frames.length === 0 || !handles.has(publisherId)) return;
        const moved = frames.map(({ sound }) => sound.buffer);
        post({ kind: 'send', publisherId, frames }, moved);
      }

      function ended(ending: PublishEnding): void {
        handles.delete(publisherId);
        // A frame that the thread never counted was not sent.
        const framesNotSent = Math.max(counts.framesNotSent, framesGiven - counts.framesSent);
        counts = { ...counts, framesNotSent };
        listener.ended(ending);
      }

      const handle: Handle = {
        take(message) {
          if (message.kind === 'log') {
            listener.log(message.line);
            return;
          }
          counts = message.counts;
          if (message.kind === 'accepted') {
            accepted = true;
            listener.accepted();
          } else if (message.kind === 'acknowledged') {
            listener.acknowledged(counts);
          } else if (message.kind === 'ended') {
            ended(message.ended);
          }
        },
        theThreadIsGone(why) {
          if (stopAsked) ended({ how: 'stopped', wowzaAnsweredTheStop: false });
          else ended({ how: accepted ? 'lost' : 'notReached', why });
        },
      };

      return {
        begin() {
          if (begun) return;
          begun = true;
          if (stopAsked) {
            listener.ended({ how: 'stopped', wowzaAnsweredTheStop: false });
            return;
          }
          handles.set(publisherId, handle);
          post({ kind: 'begin', publisherId, address, credential, options });
        },
        send(frame) {
          if (!accepted || stopAsked || !handles.has(publisherId)) return;
          framesGiven += 1;
          if (framesToPost.length === 0) queueMicrotask(postTheFrames);
          // A copy is sent, as the recorder still uses the frame.
          framesToPost.push({ ...frame, sound: new Uint8Array(frame.sound) });
        },
        stop() {
          if (stopAsked) return;
          stopAsked = true;
          postTheFrames();
          if (handles.has(publisherId)) post({ kind: 'stop', publisherId });
        },
        counts: () => counts,
      };
    },
    async end() {
      toldToEnd = thread;
      await thread?.terminate();
    },
  };
}

/** The thread's module is beside this one in the source, and beside the whole program once built. */
function theThreadsModule(): URL {
  const places = ['./sendingThread.ts', './sendingThread.js', '../sendingThread.js'];
  const module = places.map((place) => new URL(place, import.meta.url)).find(existsSync);
  if (!module) throw new Error("the sending thread's module is missing from this installation");
  return module;
}
