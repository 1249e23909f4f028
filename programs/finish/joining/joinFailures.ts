/**
 * Why a recording could not be joined, or its joined file can't be trusted. Each reason is a class
 * of its own, as it decides whether and when the join is tried again.
 */
import { SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';

export class NoSound extends Error {
  constructor() {
    super('the recording holds no sound');
  }
}

export class NotTheComputersRate extends Error {
  constructor(sampleRate: number) {
    super(
      `the recording's notes give a sample rate of ${sampleRate} Hz, and a computer records at ` +
        `${SAMPLE_RATE} Hz only`,
    );
  }
}

export class TooLittleDiskSpace extends Error {
  readonly freeBytes: number;
  readonly neededBytes: number;

  constructor(freeBytes: number, neededBytes: number) {
    super(`the computer has room for ${freeBytes} bytes and joining needs ${neededBytes}`);
    this.freeBytes = freeBytes;
    this.neededBytes = neededBytes;
  }
}

export class PartChanged extends Error {
  constructor(file: string, counted: number, copied: number) {
    super(
      `${file} held ${counted} frames when the join was planned and ${copied} when it was copied`,
    );
  }
}

export class FfmpegCouldNotStart extends Error {
  constructor(why: string) {
    super(`the app's ffmpeg could not be started: ${why}`);
  }
}

export class FfmpegFailed extends Error {
  /** The lines of its error stream. */
  readonly said: readonly string[];

  constructor(how: string, said: readonly string[]) {
    super(
      `ffmpeg did not join the recording: ${[how, said.join(' / ')].filter(Boolean).join(': ')}`,
    );
    this.said = said;
  }
}

/** The encoder gave no frame of silence that can be trusted. */
export class CannotMakeTheSilentFrame extends Error {
  constructor(why: string) {
    super(`the silent frame could not be made: ${why}`);
  }
}

/** The check refused a joined file. */
export class NotWhole extends Error {
  override readonly name: string = 'NotWhole';
  readonly how: string;

  constructor(how: string) {
    super(`the joined file does not play to its end: ${how}`);
    this.how = how;
  }
}

/** The refused file could not be set aside either, and still has the name it had. */
export class RefusedAndNotSetAside extends NotWhole {
  readonly stillNamed: string;

  constructor(refusal: NotWhole, stillNamed: string) {
    super(refusal.how);
    this.stillNamed = stillNamed;
  }
}

/**
 * A joined file does not match its parts, one of which is gone: the file may hold that part, so
 * nothing is known against it.
 */
export class PartGone extends Error {
  constructor(file: string) {
    super(`${file}, which the notes name, is not on the computer`);
  }
}
