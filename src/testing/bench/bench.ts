// `npm run bench -- SET…`: one line a figure. It wants a quiet computer. Without a name it runs all sets.
// A set is a file `NAME.bench.ts` in this folder that exports `measure(): Promise<Figure[]>`.
import { readdirSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { type Figure, formatFigure } from './figure';

const ENDING = '.bench.ts';
const sets = readdirSync(import.meta.dirname)
  .filter((file) => file.endsWith(ENDING))
  .map((file) => file.slice(0, -ENDING.length));
const wanted = process.argv.slice(2);

const unknown = wanted.filter((name) => !sets.includes(name));
if (unknown.length > 0) {
  console.error(`There is no set "${unknown[0]}". The sets: ${sets.join(', ')}`);
  process.exit(1);
}
for (const name of wanted.length > 0 ? wanted : sets) {
  console.log(`${name}:`);
  const { measure }: { measure(): Promise<Figure[]> } = await import(join(import.meta.dirname, name + ENDING));
  for (const figure of await measure()) console.log(`  ${formatFigure(figure)}`);
  console.log(`  load of the computer: ${loadavg()[0]!.toFixed(1)}`);
}
process.exit();
