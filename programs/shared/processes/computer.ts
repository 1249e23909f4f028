/**
 * The computer that a process runs on, given as a part so that a test can put another in its place.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

export type Computer = {
  /** The system's own words: "darwin" is a Mac, "win32" is Windows. */
  readonly platform: string;
  readonly architecture: string;
  readonly environment: Readonly<Partial<Record<string, string>>>;
  /**
   * Gives what the program wrote to its standard output. Fails when the program fails, or takes
   * longer than it may.
   */
  run(
    programPath: string,
    programArguments: readonly string[],
    withinMilliseconds: number,
  ): Promise<string>;
};

export const thisComputer: Computer = {
  platform: process.platform,
  architecture: process.arch,
  environment: process.env,
  async run(programPath, programArguments, withinMilliseconds) {
    const { stdout } = await promisify(execFile)(programPath, programArguments, {
      timeout: withinMilliseconds,
      killSignal: 'SIGKILL',
      windowsHide: true,
    });
    return stdout;
  },
};
