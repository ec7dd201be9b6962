// One of the threads behind suggestions.ts.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { type Hunspell, loadModule } from 'hunspell-asm';
import type { WordAnswer, WordQuestion } from './suggestions';

const { dictionariesFolder, language } = workerData as { dictionariesFolder: string; language: string };
/** The first search takes several times as long as the later ones. */
const FIRST_WORD = 'wrold';

async function load(): Promise<Hunspell> {
  const factory = await loadModule();
  const mount = (name: string) => factory.mountBuffer(readFileSync(join(dictionariesFolder, name)), name);
  return factory.create(mount(`${language}.aff`), mount(`${language}.dic`));
}
const loading = load();

parentPort?.on('message', async ({ id, word }: WordQuestion) => {
  const dictionary = await loading;
  if (word === null) dictionary.suggest(FIRST_WORD);
  else {
    const suggestions = dictionary.spell(word) ? null : dictionary.suggest(word);
    parentPort?.postMessage({ id, suggestions } satisfies WordAnswer);
  }
});
