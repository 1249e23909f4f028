/**
 * On Windows a checked installer is kept until the application quits, and runs only when the officer
 * agrees to it then: never with a meeting under way, and never as Windows closes down.
 */
import { messageOf } from '../../../shared/errors.ts';
import { digestRefusal, type Digest } from '../digest.ts';
import { createUpdates, type Updates, type UpdatesParts } from '../updateCycle.ts';
import type { UpdateRelease } from '../updateRelease.ts';
import { installerRefusal, type SignedFacts } from './signedFacts.ts';

export type WindowsUpdates = Updates & {
  /** Windows asks whether it may close down, or does so. */
  sessionEnding(): void;
  /**
   * Asks the officer once in the application's life, and while it can still be opened: at night
   * nobody is there to answer. Gives false at once when there is nothing to ask about.
   */
  askWhetherToInstall(): Promise<boolean>;
  /** Called as the application ends. Never fails, and waits for nobody. */
  quitting(): void;
};

export type WindowsUpdatesParts = Pick<
  UpdatesParts,
  'feed' | 'readFeed' | 'download' | 'clearUp' | 'log' | 'timers'
> & {
  readonly build: number;
  readonly whyItCannotBeReplaced: () => Promise<string | null>;
  readonly digest: (file: string) => Promise<Digest>;
  readonly signedFacts: (file: string) => Promise<SignedFacts>;
  /** Gives where the installer is from now on. */
  readonly keep: (file: string, release: UpdateRelease) => Promise<string>;
  readonly digestAtOnce: (file: string) => Digest;
  readonly askToInstall: () => Promise<boolean>;
  readonly runAgainIfCutShort: (installer: string) => void;
  readonly startInstaller: (installer: string) => void;
  readonly triesOf: (build: number) => number;
  readonly noteTry: (build: number) => void;
  /** The monotonic clock, in milliseconds. */
  readonly now: () => number;
};

const NAME = 'windows update';
const TRIES_FOR_A_BUILD = 2;
/**
 * After this time Windows counts as staying up: another program may have refused the end that it
 * asked about.
 */
const SESSION_ENDING_FOR_MILLISECONDS = 60_000;

export function createWindowsUpdates(parts: WindowsUpdatesParts): WindowsUpdates {
  let isBusy = false;
  let sessionEndingAt = -Infinity;
  let kept: { readonly installer: string; readonly release: UpdateRelease } | null = null;
  let asked: Promise<boolean> | null = null;
  let isAgreed = false;
  /** The quit cuts a send, which is no longer under way once the application ends. */
  let wasBusyWhenItQuit = false;

  const updates = createUpdates({
    ...parts,
    name: NAME,
    handedTo: 'the folder it is kept in',
    ending: '.exe',
    runningBuild: () => parts.build,
    async whyItCannotBeReplaced({ build }) {
      if (parts.triesOf(build) < TRIES_FOR_A_BUILD) return parts.whyItCannotBeReplaced();
      return `its installer has been run ${TRIES_FOR_A_BUILD} times and build ${parts.build} is still here`;
    },
    async refusalOf(file, release) {
      return (
        digestRefusal('installer', await parts.digest(file), release) ??
        installerRefusal(await parts.signedFacts(file), release)
      );
    },
    async handOver(file, release) {
      kept = { installer: await parts.keep(file, release), release };
    },
  });

  const isSessionEnding = () => parts.now() - sessionEndingAt < SESSION_ENDING_FOR_MILLISECONDS;

  /** Gives what came of it, in words that follow the build's number in the log. */
  function install(installer: string, release: UpdateRelease): string {
    if (isSessionEnding()) return notNow('Windows is closing down');
    if (wasBusyWhenItQuit || asked === null) return notNow('a broadcast or a send was under way');
    if (!isAgreed) return notNow('the answer was not now');
    // The installer has lain on the disk since it passed its checks, so it is checked again.
    const refusal = digestRefusal('installer', parts.digestAtOnce(installer), release);
    if (refusal !== null) return `was refused at the quit: ${refusal}`;
    // The try is counted first: an installer whose tries can't be counted could be run for ever.
    parts.noteTry(release.build);
    parts.runAgainIfCutShort(installer);
    parts.startInstaller(installer);
    return 'is being installed, as Ondraval has quit';
  }

  return {
    ...updates,
    busyChanged(isBusyNow) {
      isBusy = isBusyNow;
      updates.busyChanged(isBusyNow);
    },
    sessionEnding() {
      sessionEndingAt = parts.now();
    },
    async askWhetherToInstall() {
      wasBusyWhenItQuit = isBusy;
      if (!kept || isBusy || isSessionEnding()) return false;
      asked ??= parts.askToInstall().catch((error: unknown) => {
        parts.log(`${NAME}: the officer could not be asked: ${messageOf(error)}`);
        return false;
      });
      isAgreed = await asked;
      return isAgreed;
    },
    quitting() {
      updates.stop();
      if (!kept || updates.state() !== 'ready') return;
      const { installer, release } = kept;
      kept = null;
      let outcome: string;
      try {
        outcome = install(installer, release);
      } catch (error) {
        outcome = `was not installed: ${messageOf(error)}`;
      }
      parts.log(`${NAME}: build ${release.build} ${outcome}`);
    },
  };
}

function notNow(why: string): string {
  return `is not installed at this quit, as ${why}`;
}
