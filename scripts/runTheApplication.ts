/** The application by itself, as it was built, with the arguments given. */
import { join } from 'node:path';
import { startTheApplication } from './startTheApplication.ts';

const child = startTheApplication(join(import.meta.dirname, '..'), process.argv.slice(2));
child.once('exit', (code) => process.exit(code ?? 1));
