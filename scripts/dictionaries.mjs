// The dictionaries of the spell check: fetched once for this machine, and kept in `resources/dictionaries`. They come
// from Debian's packages, else from their publisher. Run as a program it does that in the background of a first start,
// which does not wait for them.
import { spawn } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { constants, setPriority, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { makeBrowserDictionary } from './browser-dictionary.mjs';
import { cacheFolder, copyWhole } from './cache.mjs';
import { unpackDebianPackage } from './debian-package.mjs';

const folder = resolve(import.meta.dirname, '../resources/dictionaries');
const cachedFolder = join(cacheFolder, 'dictionaries');
const PUBLISHER = 'https://raw.githubusercontent.com/LibreOffice/dictionaries/master';
const FETCH_LIMIT_MS = 60_000;

/** By the code that the settings know. Each Debian package holds the file `name`, and the publisher has it at `path`. */
const DICTIONARIES = [
  { code: 'id', debianPackage: 'hunspell-id', name: 'id_ID', path: 'id/id_ID' },
  { code: 'en-US', debianPackage: 'hunspell-en-us', name: 'en_US', path: 'en/en_US' },
  { code: 'en-GB', debianPackage: 'hunspell-en-gb', name: 'en_GB', path: 'en/en_GB' },
  { code: 'nl', debianPackage: 'hunspell-nl', name: 'nl', path: 'nl_NL/nl_NL' },
  { code: 'de', debianPackage: 'hunspell-de-de', name: 'de_DE', path: 'de/de_DE_frami' },
  { code: 'fr', debianPackage: 'hunspell-fr-classical', name: 'fr', path: 'fr_FR/fr' },
  { code: 'es', debianPackage: 'hunspell-es', name: 'es_ES', path: 'es/es_ES' },
  { code: 'pt-BR', debianPackage: 'hunspell-pt-br', name: 'pt_BR', path: 'pt_BR/pt_BR' },
  { code: 'it', debianPackage: 'hunspell-it', name: 'it_IT', path: 'it_IT/it_IT' },
  { code: 'tr', debianPackage: 'hunspell-tr', name: 'tr_TR', path: 'tr_TR/tr_TR' },
  { code: 'vi', debianPackage: 'hunspell-vi', name: 'vi_VN', path: 'vi/vi_VN' },
  { code: 'ru', debianPackage: 'hunspell-ru', name: 'ru_RU', path: 'ru_RU/ru_RU' },
  { code: 'ko', debianPackage: 'hunspell-ko', name: 'ko', path: 'ko_KR/ko_KR' },
  { code: 'hi', debianPackage: 'hunspell-hi', name: 'hi_IN', path: 'hi_IN/hi_IN' },
];

/** The last is the browser's own: with it a dictionary is complete. */
const filesOf = ({ code }) => ['copyright', 'aff', 'dic', 'bdic'].map((ending) => `${code}.${ending}`);
const isIn = (place, dictionary) => existsSync(join(place, filesOf(dictionary).at(-1)));
const missingIn = (place) => DICTIONARIES.filter((dictionary) => !isIn(place, dictionary));

/** Those that can be had. The terminal hears which cannot. */
export async function getDictionaries() {
  mkdirSync(folder, { recursive: true });
  const failures = [];
  for (const dictionary of missingIn(folder)) {
    const failure = isIn(cachedFolder, dictionary) ? null : await fetchDictionary(dictionary);
    if (failure) failures.push({ ...dictionary, failure });
    else for (const name of filesOf(dictionary)) copyWhole(join(cachedFolder, name), join(folder, name));
  }
  if (failures.length === 0) return;
  console.error(`No dictionaries for ${failures.map(({ code }) => code).join(', ')}: ${failures[0].failure}`);
}

/** While the application runs, which takes them into use as they arrive. */
export function getDictionariesBeside() {
  if (missingIn(folder).length === 0) return;
  mkdirSync(folder, { recursive: true });
  const child = spawn(process.execPath, [import.meta.filename], { stdio: ['ignore', 'ignore', 'inherit'] });
  if (child.pid) setPriority(child.pid, constants.priority.PRIORITY_LOW);
  child.unref();
}

/** Answers why it failed. */
async function fetchDictionary(dictionary) {
  const reasons = [];
  for (const fetchInto of [fetchFromDebian, fetchFromPublisher]) {
    const workshop = mkdtempSync(join(tmpdir(), 'halvana-dictionary-'));
    try {
      await fetchInto(workshop, dictionary);
      const read = (ending) => readFileSync(join(workshop, `${dictionary.code}.${ending}`));
      const file = makeBrowserDictionary({ affixes: read('aff'), words: read('dic') });
      writeFileSync(join(workshop, `${dictionary.code}.bdic`), file);
      for (const name of filesOf(dictionary)) copyWhole(join(workshop, name), join(cachedFolder, name));
      return null;
    } catch (error) {
      reasons.push(error.message);
    } finally {
      rmSync(workshop, { recursive: true, force: true });
    }
  }
  return reasons.join('; ');
}

function fetchFromDebian(workshop, { code, debianPackage, name }) {
  const { unpacked } = unpackDebianPackage(debianPackage, workshop);
  const take = (file, ending) => copyFileSync(join(unpacked, 'usr/share', file), join(workshop, `${code}.${ending}`));
  take(`hunspell/${name}.aff`, 'aff');
  take(`hunspell/${name}.dic`, 'dic');
  take(`doc/${debianPackage}/copyright`, 'copyright');
}

async function fetchFromPublisher(workshop, { code, path }) {
  for (const ending of ['aff', 'dic']) {
    const url = `${PUBLISHER}/${path}.${ending}`;
    const answer = await fetch(url, { signal: AbortSignal.timeout(FETCH_LIMIT_MS) }).catch((error) => {
      throw new Error(`${url}: ${error.cause?.message ?? error.message}`);
    });
    if (!answer.ok) throw new Error(`${url}: status ${answer.status}`);
    writeFileSync(join(workshop, `${code}.${ending}`), Buffer.from(await answer.arrayBuffer()));
  }
  const source = `${PUBLISHER}/${path.split('/')[0]}`;
  writeFileSync(join(workshop, `${code}.copyright`), `From ${source}, where its authors and licence are named.\n`);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await getDictionaries();
