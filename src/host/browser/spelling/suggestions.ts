// Tells whether a word is misspelled, and what it might be. The browser knows, but tells nobody. A thread for each
// language reads the same dictionary: five languages take no longer than the slowest of them.
import { Worker } from 'node:worker_threads';
import type { ReportError } from '../../events';
import { isCheckedIn, mergeSuggestions } from './word-rules';

/** Without a word it only gets ready. */
export type WordQuestion = { id: number; word: string | null };
/** Null: the word is right. */
export type WordAnswer = { id: number; suggestions: readonly string[] | null };
export type WordVerdict = { suggestions: readonly string[] };
export type Suggestions = ReturnType<typeof createSuggestions>;
export type SuggestionsDeps = { file: string; dictionariesFolder: string; report: ReportError };

/** The menu of a right click waits for the answer. */
const ANSWER_LIMIT_MS = 1_500;
const IDLE_LIMIT_MS = 5 * 60_000;
const FIRST_KEYS_MS = 1_000;

export function createSuggestions({ file, dictionariesFolder, report }: SuggestionsDeps) {
  const threads = new Map<string, Worker>();
  let lastId = 0;
  let idleTimer: NodeJS.Timeout | undefined;
  let startTimer: NodeJS.Timeout | undefined;
  const awaited = new Map<number, (answer: WordAnswer) => void>();

  function stop() {
    clearTimeout(idleTimer);
    clearTimeout(startTimer);
    startTimer = undefined;
    for (const thread of threads.values()) void thread.terminate();
    threads.clear();
    awaited.clear();
  }

  function start(language: string): Worker {
    const thread = new Worker(file, { workerData: { dictionariesFolder, language } });
    thread.on('message', (answer: WordAnswer) => awaited.get(answer.id)?.(answer));
    thread.on('error', (error) => {
      report(error);
      if (threads.get(language) === thread) stop();
    });
    thread.unref();
    threads.set(language, thread);
    return thread;
  }

  function prepare(languages: readonly string[]) {
    clearTimeout(idleTimer);
    idleTimer = setTimeout(stop, IDLE_LIMIT_MS).unref();
    for (const language of languages) {
      if (!threads.has(language)) start(language).postMessage({ id: 0, word: null } satisfies WordQuestion);
    }
  }

  function ask(language: string, word: string): Promise<WordAnswer['suggestions']> {
    const id = ++lastId;
    return new Promise((done) => {
      awaited.set(id, ({ suggestions }) => {
        awaited.delete(id);
        done(suggestions);
      });
      (threads.get(language) ?? start(language)).postMessage({ id, word } satisfies WordQuestion);
    });
  }

  return Object.freeze({
    /** Somebody may soon click on a word. Reading the dictionaries then would take too long. */
    prepare,
    /** Somebody types, whose first letters shall not wait for that. */
    prepareSoon(languages: readonly string[]) {
      if (threads.size > 0) return prepare(languages);
      startTimer ??= setTimeout(() => {
        startTimer = undefined;
        prepare(languages);
      }, FIRST_KEYS_MS).unref();
    },
    /** Null: the word is right in one of the languages, or nobody knows. */
    examine(word: string, languages: readonly string[]): Promise<WordVerdict | null> {
      const asked = languages.filter((language) => isCheckedIn(language, word));
      if (asked.length === 0) return Promise.resolve(null);
      return new Promise((done) => {
        const limit = setTimeout(() => done(null), ANSWER_LIMIT_MS).unref();
        const answers = asked.map(async (language) => {
          const suggestions = await ask(language, word);
          if (!suggestions) done(null); // the other languages may still be searching
          return suggestions ?? [];
        });
        prepare(languages); // those that were not asked, for the next word
        void Promise.all(answers).then((found) => {
          clearTimeout(limit);
          done({ suggestions: mergeSuggestions(word, found) });
        });
      });
    },
    stop,
  });
}
