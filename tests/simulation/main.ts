/**
 * Runs the simulations in this folder, or the one named, for as long as told; with a seed, only the
 * life that it leads to, with its whole log: npm run simulate [name] [seconds] [seed]
 */
import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { simulateFor, simulateOnce, type Simulation } from '../../testing/simulating.ts';

const SECONDS_UNLESS_TOLD = 60;

const simulations = readdirSync(import.meta.dirname)
  .filter((file) => !file.endsWith('.test.ts') && file !== basename(import.meta.filename))
  .filter((file) => file.endsWith('.ts'))
  .map((file) => basename(file, '.ts'));
const [named, seconds = SECONDS_UNLESS_TOLD, seed] = process.argv.slice(2);
if (named !== undefined && !simulations.includes(named)) {
  console.error(`No simulation is called ${named}. There are: ${simulations.join(', ')}.`);
  process.exit(1);
}
for (const name of named === undefined ? simulations : [named]) {
  const { simulate } = (await import(`./${name}.ts`)) as { simulate: Simulation };
  if (seed === undefined) {
    const lives = await simulateFor(name, simulate, Number(seconds) * 1000);
    console.log(`${name}: ${lives} lives, and every promise held`);
  } else {
    await simulateOnce(name, simulate, Number(seed), console.log);
    console.log(`${name}: the life of seed ${seed} held every promise`);
  }
}
