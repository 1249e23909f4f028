/**
 * Runs the practice council until Ctrl-C, for screens that a development server shows. Start that
 * server with ONDRAVAL_SETTINGS set to the path of the settings file that is written here.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startPracticeCouncil } from './council.ts';
import { tellOfEmails } from './emails.ts';
import { ADMIN } from './example.ts';

const folder = join(import.meta.dirname, '..', '..', 'run', 'council');
const settingsFile = join(folder, 'settings.json');

const council = await startPracticeCouncil({ folder, browsersBelieveIt: false });
writeFileSync(settingsFile, JSON.stringify(council.settings, null, 2));
console.log(`Sign in to ${ADMIN.council} as ${ADMIN.email} with ${ADMIN.password}`);
console.log(`The council's addresses are in ${settingsFile}. Ctrl-C stops it.`);
const stopTelling = tellOfEmails(council);

function stop(): void {
  stopTelling();
  void council.close();
}
process.once('SIGINT', stop).once('SIGTERM', stop);
