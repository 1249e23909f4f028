/**
 * The line between the finishing and its two servers. Every request waits there until the
 * simulation decides what becomes of it. The program does nothing else meanwhile, so that one seed
 * always leads to the same life.
 */

export type Fate =
  | 'answered'
  /** The request is answered, though none of the bytes that came with it are taken. */
  | 'answeredInVain'
  /** The answer breaks the rules: a status or a body that nobody asked for. */
  | 'answeredBadly'
  | 'lostOnItsWay'
  /** The server did as it was asked, but the answer never came. */
  | 'answerLost'
  | 'silence'
  /** The program itself cut the request. */
  | 'cut';

export type Request = {
  readonly what: string;
  /** The meeting that the request is about, if any. */
  readonly about: string | null;
  /** Decides what becomes of the request, once. */
  readonly fares: (fate: Fate) => void;
};

export type SimulatedLine = {
  /** Null while the program waits for nothing. */
  readonly waiting: Request | null;
  /** Resolves once a request waits. */
  arrival(): Promise<void>;
  /** `by` is whoever may cut it. */
  request(by: object, what: string, about?: string | null): Promise<Fate>;
  cut(by: object): void;
};

export function createSimulatedLine(seen: (what: string) => void): SimulatedLine {
  let waiting: (Request & { readonly by: object }) | null = null;
  let arrived = Promise.withResolvers<void>();
  return {
    get waiting() {
      return waiting;
    },
    arrival: () => (waiting === null ? arrived.promise : Promise.resolve()),
    request(by, what, about = null) {
      seen(what);
      const { promise, resolve } = Promise.withResolvers<Fate>();
      waiting = {
        by,
        what,
        about,
        fares(fate) {
          waiting = null;
          arrived = Promise.withResolvers();
          resolve(fate);
        },
      };
      arrived.resolve();
      return promise;
    },
    cut(by) {
      if (waiting?.by === by) waiting.fares('cut');
    },
  };
}
