// The thread behind suggestions.ts.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { type Hunspell, loadModule } from 'hunspell-asm';
import type { WordAnswer, WordQuestion } from './suggestions';
import { isCheckedIn, mergeSuggestions } from './word-rules';

const { dictionariesFolder } = workerData as { dictionariesFolder: string };
/** The first search takes several times as long as the later ones. */
const FIRST_WORD = 'wrold';
const library = loadModule();
const loaded = new Map<string, Hunspell>();

async function load(language: string): Promise<Hunspell> {
  const factory = await library;
  const known = loaded.get(language);
  if (known) return known;
  const mount = (name: string) => factory.mountBuffer(readFileSync(join(dictionariesFolder, name)), name);
  const dictionary = factory.create(mount(`${language}.aff`), mount(`${language}.dic`));
  loaded.set(language, dictionary);
  return dictionary;
}

async function examine({ word, languages }: WordQuestion): Promise<readonly string[] | null> {
  if (word === null) {
    for (const language of languages) (await load(language)).suggest(FIRST_WORD);
    return null;
  }
  const dictionaries: Hunspell[] = [];
  for (const language of languages) {
    if (!isCheckedIn(language, word)) continue;
    const dictionary = await load(language);
    if (dictionary.spell(word)) return null;
    dictionaries.push(dictionary);
  }
  if (dictionaries.length === 0) return null;
  const found = dictionaries.map((dictionary) => dictionary.suggest(word));
  return mergeSuggestions(word, found);
}

parentPort?.on('message', async (question: WordQuestion) => {
  parentPort?.postMessage({ id: question.id, suggestions: await examine(question) } satisfies WordAnswer);
});
