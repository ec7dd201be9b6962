// The dictionaries of the spell check: fetched once for this machine, and kept in `resources/dictionaries`. They come
// from Debian's packages, whose digests `apt-get` checks, else from those that the system has itself. Run as a program it
// does that in the background of a first start, which does not wait for them.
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
const INSTALLED = 'usr/share/hunspell';

/** By the code that the settings know. `name` is that of the files, with other systems, too. */
const DICTIONARIES = [
  { code: 'id', debianPackage: 'hunspell-id', name: 'id_ID' },
  { code: 'en-US', debianPackage: 'hunspell-en-us', name: 'en_US' },
  { code: 'en-GB', debianPackage: 'hunspell-en-gb', name: 'en_GB' },
  { code: 'nl', debianPackage: 'hunspell-nl', name: 'nl' },
  { code: 'de', debianPackage: 'hunspell-de-de', name: 'de_DE' },
  { code: 'fr', debianPackage: 'hunspell-fr-classical', name: 'fr' },
  { code: 'es', debianPackage: 'hunspell-es', name: 'es_ES' },
  { code: 'pt-BR', debianPackage: 'hunspell-pt-br', name: 'pt_BR' },
  { code: 'it', debianPackage: 'hunspell-it', name: 'it_IT' },
  { code: 'tr', debianPackage: 'hunspell-tr', name: 'tr_TR' },
  { code: 'vi', debianPackage: 'hunspell-vi', name: 'vi_VN' },
  { code: 'ru', debianPackage: 'hunspell-ru', name: 'ru_RU' },
  { code: 'ko', debianPackage: 'hunspell-ko', name: 'ko' },
  { code: 'hi', debianPackage: 'hunspell-hi', name: 'hi_IN' },
];

/** The last is the browser's own: with it a dictionary is complete. */
const filesOf = ({ code }) => ['copyright', 'aff', 'dic', 'bdic'].map((ending) => `${code}.${ending}`);
const isIn = (place, dictionary) => existsSync(join(place, filesOf(dictionary).at(-1)));
const missingIn = (place) => DICTIONARIES.filter((dictionary) => !isIn(place, dictionary));

/** Those that can be had. The terminal hears which cannot. */
export function getDictionaries() {
  mkdirSync(folder, { recursive: true });
  const failures = [];
  for (const dictionary of missingIn(folder)) {
    const failure = isIn(cachedFolder, dictionary) ? null : fetchDictionary(dictionary);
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
function fetchDictionary(dictionary) {
  const reasons = [];
  for (const fetchInto of [fetchFromDebian, takeInstalled]) {
    const workshop = mkdtempSync(join(tmpdir(), 'halvana-dictionary-'));
    try {
      fetchInto(workshop, dictionary);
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
  takeWords(unpacked, workshop, { code, name });
  copyFileSync(join(unpacked, 'usr/share/doc', debianPackage, 'copyright'), join(workshop, `${code}.copyright`));
}

function takeInstalled(workshop, { code, name }) {
  takeWords('/', workshop, { code, name });
  const notice = `The dictionary ${name} of the system that built this. Its package names authors and licence.\n`;
  writeFileSync(join(workshop, `${code}.copyright`), notice);
}

function takeWords(system, workshop, { code, name }) {
  for (const ending of ['aff', 'dic']) {
    copyFileSync(join(system, INSTALLED, `${name}.${ending}`), join(workshop, `${code}.${ending}`));
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) getDictionaries();
