/** The application in a window, for whoever sits at this computer. */
import { once } from 'node:events';
import { join } from 'node:path';
import { applicationForTheCouncil } from '../../practice/council/builtCopy.ts';
import { startPracticeCouncil } from '../../practice/council/council.ts';
import { startTheApplication } from '../startTheApplication.ts';
import { showTheCouncil } from './council.ts';

/**
 * The practice council and its screens are up before the application starts, and they're taken
 * down only after it has exited.
 */
export async function practiseInAWindow(folder: string): Promise<void> {
  const council = await startPracticeCouncil({ folder, browsersBelieveIt: false });
  const applicationFolder = join(folder, 'application');
  applicationForTheCouncil(applicationFolder, council.applicationSettings);
  const end = await showTheCouncil(council, folder);
  const logFile = join(folder, 'ondraval.log');
  console.log(`Ondraval opens, and logs into ${logFile}. Ctrl-C ends it, and the council with it.`);

  // An ONDRAVAL_INPUT already set here wins over the test tone, but anything in the council's
  // environment, spread last, wins over both.
  const application = startTheApplication(
    applicationFolder,
    [`--data-folder=${join(folder, 'data')}`, ...council.browserArguments],
    { ONDRAVAL_INPUT: process.env.ONDRAVAL_INPUT ?? 'testTone', ...council.environment },
    logFile,
  );
  // Ctrl-C doesn't end this process, because startTheApplication has put in a SIGINT handler that
  // does nothing; so the closing steps below still run.
  const [code] = (await once(application, 'exit')) as [number | null];
  await end();
  await council.close();
  // The code is null when a signal ended the application, and that counts as a failure.
  process.exitCode = code ?? 1;
}
