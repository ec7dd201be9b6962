// Tells whether a word is misspelled, and what it might be. The browser knows, but tells nobody. A thread of its own
// reads the same dictionaries, since they take some 70 MB and the search takes its time.
import { Worker } from 'node:worker_threads';
import type { ReportError } from '../../events';
import { waitAtMost } from '../../wait-at-most';

/** Without a word it only gets ready. */
export type WordQuestion = { id: number; word: string | null; languages: readonly string[] };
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
  let thread: Worker | null = null;
  let lastId = 0;
  let idleTimer: NodeJS.Timeout | undefined;
  let startTimer: NodeJS.Timeout | undefined;
  const awaited = new Map<number, (answer: WordAnswer) => void>();

  function stop() {
    clearTimeout(idleTimer);
    clearTimeout(startTimer);
    startTimer = undefined;
    void thread?.terminate();
    thread = null;
  }

  function start(): Worker {
    const started = new Worker(file, { workerData: { dictionariesFolder } });
    started.on('message', (answer: WordAnswer) => awaited.get(answer.id)?.(answer));
    started.on('error', (error) => {
      report(error);
      if (thread === started) stop();
    });
    started.unref();
    return started;
  }

  function stayAwake() {
    clearTimeout(idleTimer);
    idleTimer = setTimeout(stop, IDLE_LIMIT_MS).unref();
  }

  function ask(question: WordQuestion) {
    stayAwake();
    thread ??= start();
    thread.postMessage(question);
  }

  return Object.freeze({
    /** Somebody types, and may soon click on a word. Reading the dictionaries then would take too long. */
    prepare(languages: readonly string[]) {
      if (thread) return stayAwake();
      startTimer ??= setTimeout(() => ask({ id: 0, word: null, languages }), FIRST_KEYS_MS).unref();
    },
    async examine(word: string, languages: readonly string[]): Promise<WordVerdict | null> {
      const id = ++lastId;
      let found: readonly string[] | null = null;
      const answered = new Promise<void>((done) => {
        awaited.set(id, ({ suggestions }) => {
          found = suggestions;
          done();
        });
      });
      ask({ id, word, languages });
      await waitAtMost(ANSWER_LIMIT_MS, answered);
      awaited.delete(id);
      return found && { suggestions: found };
    },
    stop,
  });
}
