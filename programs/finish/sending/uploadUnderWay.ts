/**
 * One file's upload while it goes to ve-zevoda: which of the three requests is next, and from which
 * byte. The sender decides what else an answer means.
 */
import type { UploadRequest } from './uploadAnswers.ts';
import { LARGEST_REQUEST_BYTES, type BytesToSend, type TusWire } from './uploadWire.ts';
import type { TusAnswer } from './wireRequest.ts';

export type UploadParts = Pick<BytesToSend, 'path' | 'stopping'> & {
  wire: TusWire;
  filesAddress: string;
  sessionToken: string;
  length: number;
  /**
   * The address of an upload begun before. Without one, or with an address that may not have the
   * token, a new upload is begun.
   */
  address: string | null;
  create(): Promise<TusAnswer>;
  /** Told how many bytes of the file have gone in all. */
  written?: ((bytes: number) => void) | undefined;
};

export type UploadUnderWay = {
  readonly next: UploadRequest;
  /** One more request can carry all that is left. */
  readonly isAtItsLastBytes: boolean;
  /**
   * The byte at which ve-zevoda says that it is, but takes no more; else null. Whenever it has to
   * be asked how much arrived, the upload must have come further than the last time, or the same
   * bytes would be sent for ever.
   */
  readonly stuckAt: number | null;
  makeTheRequest(): Promise<TusAnswer>;
  /** False when there is no address, or none that may have the session token. */
  beginAt(address: string | null): address is string;
  /** False when the answer cannot be true. */
  advanceTo(bytes: number): boolean;
  askHowMuchArrived(): void;
  startsAgain(): void;
};

/** The session token goes to no other address. */
export function isAnUploadOf(filesAddress: string, address: string): boolean {
  return address.startsWith(filesAddress);
}

export function uploadUnderWay(parts: UploadParts): UploadUnderWay {
  const { wire, filesAddress, sessionToken, path, length, stopping, written } = parts;
  const isOurs = parts.address !== null && isAnUploadOf(filesAddress, parts.address);
  let address = isOurs ? parts.address : null;
  let next: UploadRequest = address === null ? 'create' : 'ask';
  let offset = 0;
  let askedAfterBytesFrom = -1;
  let stuckAt: number | null = null;
  const count = () => Math.min(LARGEST_REQUEST_BYTES, length - offset);

  function askHowMuchArrived(): void {
    if (offset <= askedAfterBytesFrom) stuckAt = offset;
    askedAfterBytesFrom = offset;
    next = 'ask';
  }

  return {
    get next() {
      return next;
    },
    get isAtItsLastBytes() {
      return length - offset <= LARGEST_REQUEST_BYTES;
    },
    get stuckAt() {
      return stuckAt;
    },
    makeTheRequest() {
      if (next === 'create' || address === null) return parts.create();
      if (next === 'ask') return wire.ask(address, sessionToken);
      const from = offset;
      return wire.send(address, sessionToken, {
        path,
        offset: from,
        count: count(),
        stopping,
        written: (bytes) => written?.(from + bytes),
      });
    },
    beginAt(given): given is string {
      if (given === null || !isAnUploadOf(filesAddress, given)) return false;
      address = given;
      offset = 0;
      next = 'send';
      return true;
    },
    advanceTo(bytes) {
      if (bytes < 0 || bytes > length) return false;
      if (next === 'ask' || bytes === offset + count()) next = 'send';
      else askHowMuchArrived();
      offset = bytes;
      return true;
    },
    askHowMuchArrived,
    startsAgain() {
      address = null;
      offset = 0;
      askedAfterBytesFrom = -1;
      next = 'create';
    },
  };
}
