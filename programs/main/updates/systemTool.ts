/**
 * Runs one of the system's own tools, by its full path, with a limit to its time and its output.
 */
import { execFile, spawnSync } from 'node:child_process';
import { codeOf, messageOf } from '../../shared/errors.ts';

/** An exit code other than 0 is an answer, and no failure. */
export type ToolRun = { readonly code: number; readonly out: string; readonly err: string };

export type ToolSettings = {
  readonly withinMilliseconds: number;
  readonly environment?: NodeJS.ProcessEnv;
};

/** Fails when the tool can't be started, is ended by a signal or the time, or says too much. */
export type RunTool = (
  program: string,
  toolArguments: readonly string[],
  settings: ToolSettings,
) => Promise<ToolRun>;

/** The limit holds for each of the tool's two outputs. */
const OUTPUT_LIMIT_BYTES = 4_194_304;

export const runTool: RunTool = (program, toolArguments, { withinMilliseconds, environment }) =>
  new Promise((resolve, reject) => {
    const options = {
      env: environment ?? process.env,
      timeout: withinMilliseconds,
      killSignal: 'SIGKILL',
      maxBuffer: OUTPUT_LIMIT_BYTES,
      windowsHide: true,
    } as const;
    execFile(program, toolArguments, options, (error, out, err) => {
      if (!error) resolve({ code: 0, out, err });
      else if (typeof error.code === 'number') resolve({ code: error.code, out, err });
      else if (error.killed && codeOf(error) === null) {
        reject(new Error(`${program} did not end within ${withinMilliseconds} ms`));
      } else reject(error);
    });
  });

/**
 * Everything stands still until the tool has ended: this is for the end of the application. Null
 * when the tool succeeded.
 */
export function runToolAtOnce(
  program: string,
  toolArguments: readonly string[],
  withinMilliseconds: number,
): string | null {
  const { status, error } = spawnSync(program, toolArguments, {
    stdio: 'ignore',
    timeout: withinMilliseconds,
    killSignal: 'SIGKILL',
    windowsHide: true,
  });
  if (status === 0) return null;
  if (status !== null) return String(status);
  return error ? messageOf(error) : 'it was ended';
}
