/**
 * The whole application with the practice council behind it, as `npm run build:practice` last built it:
 *
 *     const { council, page, end } = await startOndravalInACouncil();
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { applicationForTheCouncil } from '../../practice/council/builtCopy.ts';
import { startPracticeCouncil, type PracticeCouncil } from '../../practice/council/council.ts';
import { startOndraval, type Ondraval, type OndravalSettings } from './ondraval.ts';

export type OndravalInACouncil = Ondraval & {
  readonly council: PracticeCouncil;
  /**
   * Starts the application again as after a power cut. From then on, only the one that this gives
   * is of use.
   */
  startAgain(meanwhile?: () => void): Promise<Ondraval>;
};

export async function startOndravalInACouncil({
  folder: given,
  browsersBelieveIt = true,
  ...settings
}: Pick<OndravalSettings, 'system'> & {
  /**
   * Keeps the files of the application and the council. Left out, a new folder is made, and removed
   * at the end.
   */
  folder?: string;
  browsersBelieveIt?: boolean;
} = {}): Promise<OndravalInACouncil> {
  const folder = given ?? mkdtempSync(join(tmpdir(), 'ondraval-council-'));
  const applicationFolder = join(folder, 'application');
  const programsFolder = join(applicationFolder, 'out');
  const council = await startPracticeCouncil({ folder, browsersBelieveIt });
  applicationForTheCouncil(applicationFolder, council.applicationSettings);
  const start = () =>
    startOndraval({
      ...settings,
      programsFolder,
      dataFolder: join(folder, 'data'),
      vorbelsUrl: council.vorbels.address,
      environment: council.environment,
      browserArguments: council.browserArguments,
    });
  let running = await start();
  return {
    ...running,
    council,
    async startAgain(meanwhile) {
      await running.end();
      meanwhile?.();
      running = await start();
      return running;
    },
    async end() {
      await running.end();
      await council.close();
      if (given === undefined) rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}
