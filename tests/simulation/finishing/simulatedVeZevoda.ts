/**
 * A simulated ve-zevoda. Uploads belong to the person who began them, and are passed on to vorbels
 * once they are whole.
 */
import { statSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { TusWire, UploadedFile } from '../../../programs/finish/sending/uploadWire.ts';
import {
  FellSilent,
  RequestFailed,
  Stopped,
  type TusAnswer,
} from '../../../programs/finish/sending/wireRequest.ts';
import type { Random } from '../../../testing/random.ts';
import { meetingKey, type Upload } from './knownRecordings.ts';
import type { Promises } from './promises.ts';
import type { SimulatedLine } from './simulatedLine.ts';
import type { SimulatedVorbels } from './simulatedVorbels.ts';

/**
 * Plays the upload server behind the simulated line. Each call on a wire becomes a request that
 * waits for its fate, and only then are the shared uploads read for an answer or changed. Bytes
 * that complete an upload pass it on to vorbels at once, or leave it waiting until the simulation
 * has the waiting ones passed on. Sessions and what is on air come from the simulated vorbels, so
 * both servers agree on who is signed in.
 */
export type SimulatedVeZevoda = {
  passOnWhatWaits(): void;
  newWire(line: SimulatedLine): TusWire;
};

/**
 * One request before its fate is known. Nothing happens on the server until serve or takePart
 * runs, and at most one of them does. The upload is null for a new one and for an unknown address.
 */
type Asked = {
  readonly what: string;
  readonly about: string | null;
  readonly upload: Upload | null;
  readonly serve: () => TusAnswer;
  /** Takes only some of the bytes that came with the request. */
  readonly takePart?: () => void;
};

export const FILES_ADDRESS = 'http://127.0.0.1:2/files/';

/**
 * An offset that no upload can have, for answers that give none; 0 would mean that nothing has
 * arrived yet.
 */
const NOT_SAID = -1;
/** False answers after which a recording can still come to its end. */
const BAD_STATUSES = [0, 302, 400, 401, 403, 404, 409, 423, 460, 500, 503] as const;

export function createSimulatedVeZevoda(
  random: Random,
  vorbels: SimulatedVorbels,
  uploads: Map<string, Upload>,
  promises: Promises,
): SimulatedVeZevoda {
  let begun = 0;

  // Replaces whatever recording vorbels had of the meeting, its cut included. A log changes only
  // its own state.
  function passOn(upload: Upload): void {
    upload.state = 'passedOn';
    if (upload.meeting === null) return;
    vorbels.recordings.set(meetingKey(upload.council, upload.meeting), { beganAtMs: null });
  }

  function create(token: string, file: UploadedFile, meeting: number | null): TusAnswer {
    const who = vorbels.sessions.get(token);
    if (who === undefined) return answer(401);
    if (who.council !== file.council) return answer(403);
    const row = vorbels.onAir(file.council);
    // While a meeting is streaming or paused, no upload for it can begin. A log has no meeting and
    // is let through.
    if (meeting !== null && row.action !== 'offline' && row.eventId === meeting) return answer(409);
    begun += 1;
    const address = `${FILES_ADDRESS}${begun}`;
    uploads.set(address, {
      address,
      person: who.person,
      council: file.council,
      meeting,
      length: file.length,
      offset: 0,
      recording: null,
      state: 'arriving',
      isSaidToHaveGone: false,
    });
    return answer(201, NOT_SAID, address);
  }

  function take(upload: Upload, offset: number, count: number): TusAnswer {
    // Bytes must continue exactly where the upload stands. If an answer was lost after 40 bytes
    // were taken, sending them again from 0 gives 409 and they are not counted twice.
    if (offset !== upload.offset) return answer(409);
    upload.offset += count;
    if (upload.offset < upload.length) return answer(204, upload.offset);
    promises.arrivedWhole(upload);
    // Sometimes the last bytes are answered with 423 though all were taken; asking again gives 423
    // too, until the upload is passed on.
    if (random.chance(0.4)) {
      upload.state = 'beingPassedOn';
      return answer(423);
    }
    passOn(upload);
    return answer(204, upload.offset);
  }

  // Takes no bytes and serves nothing, so the answer may contradict what the server really has.
  function badly(upload: Upload | null): TusAnswer {
    const status = random.oneOf(BAD_STATUSES);
    if (random.chance(0.5)) {
      // The program may now rightly begin a new upload of the same recording, and this mark keeps
      // that from counting as sending it twice.
      if (upload !== null && [404, 460].includes(status)) upload.isSaidToHaveGone = true;
      return answer(status);
    }
    // It never claims to have all of the upload: the recording would rightly be taken for sent.
    const offset = random.oneOf([0, 1, (upload?.length ?? 2) - 1, (upload?.length ?? 2) + 1]);
    // For a length of 100 the offset is 0, 1, 99 or 101.
    return answer(random.oneOf([200, 204]), offset);
  }

  /** Gives the person's upload, or the status that says why there is none. */
  function uploadOfThePerson(address: string, token: string): Upload | number {
    const who = vorbels.sessions.get(token);
    if (who === undefined) return 401;
    const upload = uploads.get(address);
    // Somebody else's upload gets the same 404 as one that does not exist.
    return upload?.person === who.person ? upload : 404;
  }

  return {
    passOnWhatWaits() {
      for (const upload of uploads.values()) if (upload.state === 'beingPassedOn') passOn(upload);
    },
    newWire(line) {
      let isCut = false;

      async function make({ what, about, upload, serve, takePart }: Asked): Promise<TusAnswer> {
        // A wire that was cut stays cut: later requests end here and never reach the line.
        if (isCut) throw new Stopped();
        const fate = await line.request(wire, `ve-zevoda: ${what}`, about);
        if (fate === 'answeredBadly') return badly(upload);
        // The old offset is given back, so the program sees that its bytes made no progress. A
        // request that carries no bytes is served as usual.
        if (fate === 'answeredInVain' && takePart) return answer(204, upload?.offset);
        if (fate === 'answered' || fate === 'answeredInVain') return serve();
        // The server acts in full, and the call still ends in the error below. For the other fates
        // a send may leave some of its bytes behind.
        if (fate === 'answerLost') serve();
        else takePart?.();
        if (fate === 'cut') throw new Stopped();
        throw fate === 'silence'
          ? new FellSilent('no byte came')
          : new RequestFailed('it was lost');
      }

      const wire: TusWire = {
        create(_files, token, file) {
          const about = meetingKey(file.council, file.meetingId);
          const serve = () => create(token, file, file.meetingId);
          return make({ what: `a new upload for ${about}`, about, upload: null, serve });
        },
        createLog(_files, token, file) {
          const serve = () => create(token, file, null);
          return make({ what: 'a new upload for the log', about: null, upload: null, serve });
        },
        ask(address, token) {
          const known = uploads.get(address) ?? null;
          // Looks the upload up again when the request is served, since the session or the state
          // may have changed while it waited.
          const serve = () => {
            const upload = uploadOfThePerson(address, token);
            if (typeof upload === 'number') return answer(upload);
            return upload.state === 'beingPassedOn' ? answer(423) : answer(200, upload.offset);
          };
          const what = `what has arrived of ${basename(address)}`;
          return make({ what, about: aboutOf(known), upload: known, serve });
        },
        send(address, token, { path, offset, count, stopping }) {
          if (stopping()) return Promise.reject(new Stopped());
          if (offset + count > statSync(path).size) throw new Error('more bytes than the file has');
          const known = uploads.get(address) ?? null;
          const recording = basename(dirname(path));
          // Checked before the fate is known, so bytes sent in error are noticed even if the
          // request is then lost.
          if (known !== null) promises.bytesFor(known, recording);
          const takeBytes = (bytes: number) => {
            const upload = uploadOfThePerson(address, token);
            if (typeof upload === 'number') return answer(upload);
            // Ties the upload to the recording as soon as a send gets through, even if its bytes
            // are then refused.
            upload.recording = recording;
            return upload.state === 'beingPassedOn' ? answer(423) : take(upload, offset, bytes);
          };
          return make({
            what: `${count} bytes from ${offset} for ${basename(address)}`,
            about: aboutOf(known),
            upload: known,
            serve: () => takeBytes(count),
            // At least one byte stays out, so a broken request cannot complete an upload: of 40
            // bytes at most 39 are taken.
            takePart: () => void takeBytes(random.between(0, count - 1)),
          });
        },
        cutNow() {
          // Set first, so that nothing new can start; the line then ends the waiting request only
          // if it belongs to this wire.
          isCut = true;
          line.cut(wire);
        },
      };
      return wire;
    },
  };
}

function answer(status: number, offset = NOT_SAID, location: string | null = null): TusAnswer {
  return { status, offset, location };
}

function aboutOf(upload: Upload | null): string | null {
  // Null both without an upload and for a log, which belongs to no meeting.
  return upload?.meeting == null ? null : meetingKey(upload.council, upload.meeting);
}
