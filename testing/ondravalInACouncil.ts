/**
 * The whole application with the practice council behind it, as `npm run build:practice` last built it:
 *
 *     const { council, page, end } = await startOndravalInACouncil();
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { copyForTheCouncil } from '../practice/council/builtCopy.ts';
import { startPracticeCouncil, type PracticeCouncil } from '../practice/council/council.ts';
import { startOndraval, type Ondraval, type OndravalSettings } from './ondraval.ts';

const RUN = join(import.meta.dirname, '..', 'run');
const BUILT = join(RUN, 'built-for-practice');

export type OndravalInACouncil = Ondraval & { readonly council: PracticeCouncil };

export async function startOndravalInACouncil(
  settings: Pick<OndravalSettings, 'system'> = {},
): Promise<OndravalInACouncil> {
  if (!existsSync(BUILT)) throw new Error('Run "npm run build:practice" first');
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-council-'));
  mkdirSync(RUN, { recursive: true });
  // Its programs find their packages only from within the project.
  const programsFolder = mkdtempSync(join(RUN, 'programs-'));
  const council = await startPracticeCouncil({ folder });
  copyForTheCouncil(BUILT, programsFolder, council.settings);
  const ondraval = await startOndraval({
    ...settings,
    programsFolder,
    vorbelsUrl: council.settings.vorbelsUrl ?? '',
    environment: council.environment,
    browserArguments: council.browserArguments,
  });
  return {
    ...ondraval,
    council,
    async end() {
      await ondraval.end();
      await council.close();
      for (const done of [folder, programsFolder]) rmSync(done, { recursive: true, force: true });
    },
  };
}
