/** Runs every benchmark in this folder, or those named: npm run bench [name ...] */
import { readdirSync } from 'node:fs';
import { basename } from 'node:path';

const benchmarks = readdirSync(import.meta.dirname)
  .filter((file) => file.endsWith('.ts') && file !== basename(import.meta.filename))
  .map((file) => basename(file, '.ts'));
const named = process.argv.slice(2);
const unknown = named.filter((name) => !benchmarks.includes(name));
if (unknown.length > 0) {
  console.error(
    `No benchmark is called ${unknown.join(' or ')}. There are: ${benchmarks.join(', ')}.`,
  );
  process.exit(1);
}
const failed: string[] = [];
for (const name of named.length > 0 ? named : benchmarks) {
  console.log(`\n${name}`);
  const benchmark = (await import(`./${name}.ts`)) as { run(): Promise<void> };
  await benchmark.run().catch((error: unknown) => {
    console.error(error);
    failed.push(name);
  });
}
if (failed.length > 0) {
  console.error(`\nThese did not pass: ${failed.join(', ')}`);
  process.exit(1);
}
