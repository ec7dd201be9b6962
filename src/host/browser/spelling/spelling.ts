// The browser marks misspelled words by itself, in all pages alike. Here it learns in which languages, before its start
// from its own file of settings, and later from its settings page.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Spelling } from '../../api';
import type { ReportError } from '../../events';
import type { Engine } from '../engine';
import { changeBrowserSettings, type SettingsDeps } from './browser-settings';
import type { Dictionaries } from './dictionaries';
import type { Suggestions, WordVerdict } from './suggestions';

export type SpellingDeps = {
  engine: () => Pick<Engine, 'isRunning' | 'protocol'>;
  hideNextWindow: SettingsDeps['hideNextWindow'];
  profileFolder: string;
  dictionaries: Dictionaries;
  suggestions: Pick<Suggestions, 'examine' | 'prepare' | 'prepareSoon'>;
  report: ReportError;
};
/**
 * By itself the browser waits until a page asks for them, and after some starts none ever does. Whoever reads the person's
 * own words makes it begin.
 */
const READ_DICTIONARIES = 'chrome.languageSettingsPrivate.getSpellcheckWords()';
/** Earlier, the browser has the first window to draw. */
const FIRST_READ_MS = 3_000;

export function createSpelling(deps: SpellingDeps) {
  const { engine, hideNextWindow, profileFolder, dictionaries, suggestions, report } = deps;
  const ownWordsFile = join(profileFolder, 'Default', 'Custom Dictionary.txt');
  const newWords = new Set<string>(); // the browser takes a moment to write them down
  let languages: readonly string[] = [];
  let latestChange: Promise<unknown> = Promise.resolve();

  const change = (describe: () => string | null) => {
    latestChange = latestChange.then(async () => {
      const expression = describe();
      if (!expression || !engine().isRunning) return;
      await changeBrowserSettings({ engine: engine(), hideNextWindow }, expression).catch(report);
    });
  };

  /** Only the last of several quick changes opens the settings page. */
  function tellBrowser() {
    const wanted = languages;
    change(() => {
      if (wanted !== languages) return null;
      const set = (name: string, value: unknown) =>
        `new Promise((done) => chrome.settingsPrivate.setPref('${name}', ${JSON.stringify(value)}, '', done))`;
      return `Promise.all([${READ_DICTIONARIES}, ${set('browser.enable_spellchecking', wanted.length > 0)}, ${set('spellcheck.dictionaries', wanted)}])`;
    });
  }

  const isOwnWord = (word: string) =>
    newWords.has(word) || (existsSync(ownWordsFile) && readFileSync(ownWordsFile, 'utf8').split('\n').includes(word));

  const spelling: Spelling = Object.freeze({
    get languages() {
      return dictionaries.list();
    },
    onLanguagesChanged: dictionaries.onArrived,
    check(wanted) {
      if (isDeepStrictEqual(wanted, languages)) return;
      languages = [...wanted];
      if (!engine().isRunning) return;
      dictionaries.place(languages);
      tellBrowser();
    },
    addWord(word) {
      newWords.add(word);
      change(() => `chrome.languageSettingsPrivate.addSpellcheckWord(${JSON.stringify(word)})`);
    },
  });

  return Object.freeze({
    spelling,
    /** Before the browser starts: what it shall find in its settings. */
    prepareProfile() {
      dictionaries.place(languages);
      return { browser: { enable_spellchecking: languages.length > 0 }, spellcheck: { dictionaries: languages } };
    },
    /** Once the browser runs. */
    start() {
      if (languages.length > 0) setTimeout(tellBrowser, FIRST_READ_MS).unref();
    },
    noteTyping: () => suggestions.prepareSoon(languages),
    noteDraft: () => suggestions.prepare(languages),
    /** Null: the word is right, or nobody knows. */
    async examine(word: string): Promise<WordVerdict | null> {
      if (languages.length === 0 || isOwnWord(word)) return null;
      return suggestions.examine(word, languages);
    },
  });
}
