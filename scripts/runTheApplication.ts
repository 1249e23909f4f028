/** Starts the application as it was last built, with the arguments given. */
import { join } from 'node:path';
import { startTheApplication } from './startTheApplication.ts';

const child = startTheApplication(join(import.meta.dirname, '..'), process.argv.slice(2));
child.once('exit', (code) => process.exit(code ?? 1));
