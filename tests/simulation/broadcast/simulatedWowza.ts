/** The streaming server and the line to it. Both fail the broadcast when told to. */
import type { PublishEnding, RefusalKind } from '../../../programs/capture/rtmp/publishing.ts';
import {
  NOTHING_COUNTED,
  type MakePublisher,
} from '../../../programs/capture/sending/publisherThread.ts';
import type { Random } from '../../../testing/random.ts';
import type { SimulatedTime } from './simulatedTime.ts';

/** "quiet": the line seems up at this end, and nothing arrives at the other. */
export type Line = 'up' | 'down' | 'quiet';

export type SimulatedWowza = {
  setTheLine(line: Line): void;
  refuses: RefusalKind | null;
  /** True when sound has come within the last seconds, of the room or of silence. */
  soundArrives(): boolean;
  lastAcceptedAt(): number;
  framesSent(): number;
  /** True when this capture is connected and has not asked for the connection's end. */
  isConnected(): boolean;
  dropTheConnection(): void;
  makePublisherFor(process: { isAlive: boolean }): MakePublisher;
};

const ARRIVED_LATELY_MILLISECONDS = 3000;

export function createSimulatedWowza(
  time: SimulatedTime,
  random: Random,
  broken: (promise: string) => void,
): SimulatedWowza {
  type Connection = {
    readonly of: { isAlive: boolean };
    readonly end: (ending: PublishEnding) => void;
    isToldToStop: boolean;
  };
  const accepted = new Set<Connection>();
  let line: Line = 'up';
  let arrivedAt = -Infinity;
  let acceptedAt = -Infinity;
  let framesSent = 0;

  const isConnected = () =>
    [...accepted].some(({ of, isToldToStop }) => of.isAlive && !isToldToStop);

  const wowza: SimulatedWowza = {
    refuses: null,
    setTheLine(next) {
      line = next;
      if (line !== 'down') return;
      for (const connection of accepted) {
        time.after(random.between(0, 15_000), () =>
          connection.end({ how: 'lost', why: 'the line went' }),
        );
      }
    },
    soundArrives: () => time.now() - arrivedAt < ARRIVED_LATELY_MILLISECONDS,
    lastAcceptedAt: () => acceptedAt,
    framesSent: () => framesSent,
    isConnected,
    dropTheConnection() {
      for (const connection of accepted) connection.end({ how: 'lost', why: 'Wowza dropped it' });
    },
    makePublisherFor: (process) => (_address, _credential, listener) => {
      const counts = { ...NOTHING_COUNTED };
      let isOver = false;
      const connection: Connection = {
        of: process,
        isToldToStop: false,
        end(ending) {
          if (isOver) return;
          isOver = true;
          accepted.delete(connection);
          if (process.isAlive) listener.ended(ending);
        },
      };

      function answer(): void {
        if (isOver || !process.isAlive) return;
        if (line === 'down') {
          connection.end({ how: 'notReached', why: 'no line' });
        } else if (wowza.refuses !== null) {
          connection.end({ how: 'refused', refusal: wowza.refuses, wowzaSaid: 'not you' });
        } else {
          // A connection that never says that it has ended is let go after six seconds, so there
          // can be none left.
          if (isConnected()) {
            broken('Wowza never has two connections of this capture at once');
          }
          accepted.add(connection);
          acceptedAt = time.now();
          listener.accepted();
        }
      }

      return {
        begin: () => void time.after(random.between(50, 1500), answer),
        send(frame) {
          if (!accepted.has(connection)) broken('no frame is given to a connection that is not up');
          framesSent += 1;
          counts.framesSent += 1;
          counts.bytesSent += frame.sound.length;
          if (line === 'up') arrivedAt = time.now();
        },
        stop() {
          if (connection.isToldToStop) return;
          connection.isToldToStop = true;
          if (random.chance(0.05)) return;
          const wowzaAnsweredTheStop = line === 'up' && accepted.has(connection);
          time.after(random.between(10, 5000), () =>
            connection.end({ how: 'stopped', wowzaAnsweredTheStop }),
          );
        },
        counts: () => ({ ...counts }),
      };
    },
  };
  return wowza;
}
