// The only way in which automation touches the page of a service.
import type { Modifier, Page } from '../../../host/api';
import { AutomationError, EvalTimeoutError, PageGoneError, PageScriptError, throwIfAborted } from './errors';
import { type FocusRules, type NavigateOptions, navigate } from './navigation';
import { type PageFunction, serializeCall, unwrapEnvelope } from './script-call';
import { DEFAULT_EVAL_TIMEOUT_MS, type PollOptions, perEvalTimeout, pollUntil, sleep, withTimeout } from './waits';

/** The page's own scripts can neither see nor spoil what runs here. */
export const AUTOMATION_WORLD_ID = 1_999;

const KEYS = {
  Enter: { key: 'Enter', character: '\r', modifiers: [] },
  'Shift+Enter': { key: 'Enter', character: '\r', modifiers: ['shift'] },
  Escape: { key: 'Escape', character: null, modifiers: [] },
} satisfies Record<string, { key: string; character: string | null; modifiers: Modifier[] }>;

// Texts, because a bundler may tie a function to helpers outside it.
const activeEditableProbe = `function () {
  const active = document.activeElement;
  if (active?.tagName === 'INPUT' || active?.tagName === 'TEXTAREA') return { editable: true, text: active.value };
  if (!active?.isContentEditable) return { editable: false, text: '' };
  return { editable: true, text: active.textContent.replaceAll('\\u00a0', ' ') };
}`;
const execInsertText = `function ({ text }) {
  try { return document.activeElement !== null && document.execCommand('insertText', false, text); }
  catch { return false; }
}`;

type Cancellable = { signal?: AbortSignal };
export type InsertOptions = Cancellable & {
  /** Puts the text in from inside the page when the host could not. By default it goes wherever the caret is. */
  fallback?: () => Promise<unknown>;
};
export type PageDriverOptions = FocusRules & { evalTimeoutMs?: number };
export type PageDriver = ReturnType<typeof createPageDriver>;

export function createPageDriver(page: Page, options: PageDriverOptions = {}) {
  function requireAlive() {
    if (page.isDestroyed) throw new AutomationError('failed', 'pageClosed');
  }

  async function evaluate<Answer = unknown, Argument = unknown>(
    pageFunction: PageFunction<Argument, Answer | Promise<Answer>>,
    argument?: Argument,
    { signal, timeoutMs }: Cancellable & { timeoutMs?: number } = {},
  ): Promise<Answer> {
    requireAlive();
    const script = serializeCall(pageFunction, argument);
    throwIfAborted(signal); // a cancelled command must not click any more
    if (page.mainFrame === null) throw new PageScriptError('skrip halaman tidak berjalan');
    // The script catches its own failures, so what is left is the host's.
    const run = page.mainFrame.runIsolated(AUTOMATION_WORLD_ID, script).catch(() => {
      throw new PageGoneError();
    });
    const limitMs = timeoutMs ?? options.evalTimeoutMs ?? DEFAULT_EVAL_TIMEOUT_MS;
    return unwrapEnvelope(await withTimeout(run, limitMs, signal, () => new EvalTimeoutError()));
  }

  /** Answers whether the page shows the text afterwards. */
  async function insertByHost(text: string, before: string, signal?: AbortSignal): Promise<boolean> {
    const expected = text.replaceAll('\u00a0', ' ');
    const tooLate = () => new EvalTimeoutError('insertText melewati batas waktu');
    try {
      // False: the page has no keyboard focus and got nothing, so there is nothing to wait for.
      if (!(await withTimeout(page.insertText(text), 5_000, signal, tooLate).catch(() => true))) return false;
      await pollUntil(() => probe(signal), {
        until: (now) => now.editable && now.text.length > before.length && now.text.includes(expected),
        timeoutMs: 600,
        intervalMs: 60,
        signal,
      });
      return true;
    } catch {
      throwIfAborted(signal);
      return false;
    }
  }

  const probe = (signal?: AbortSignal) =>
    evaluate<{ editable: boolean; text: string }>(activeEditableProbe, undefined, { signal });

  return Object.freeze({
    url: () => (page.isDestroyed ? '' : page.url),
    /** Whether real keys can reach the page. */
    isFocused: () => !page.isDestroyed && page.isFocused,
    evaluate,

    waitFor<Answer = unknown, Argument = unknown>(
      pageFunction: PageFunction<Argument, Answer | Promise<Answer>>,
      argument: Argument,
      wait: PollOptions<Answer>,
    ): Promise<Answer> {
      const each = { signal: wait.signal, timeoutMs: perEvalTimeout(wait.timeoutMs, options.evalTimeoutMs) };
      return pollUntil(() => evaluate(pageFunction, argument, each), wait);
    },

    async insertText(text: string, { signal, fallback }: InsertOptions = {}) {
      requireAlive();
      if (text === '') return;
      const before = await probe(signal);
      if (!before.editable) throw new AutomationError('failed', 'noTextBox');
      if (await insertByHost(text, before.text, signal)) return;
      await (fallback ? fallback() : evaluate(execInsertText, { text }, { signal }));
      await sleep(30, signal);
    },

    /** False: the page has no keyboard focus, and nothing was sent. */
    async press(name: keyof typeof KEYS, { signal }: Cancellable = {}): Promise<boolean> {
      requireAlive();
      throwIfAborted(signal);
      if (!page.isFocused) return false;
      const { key, character, modifiers } = KEYS[name];
      const events = [
        page.sendInput({ type: 'keyDown', key, code: key, modifiers }),
        ...(character ? [page.sendInput({ type: 'char', key: character, modifiers })] : []),
        page.sendInput({ type: 'keyUp', key, code: key, modifiers }),
      ];
      const tooLate = () => new EvalTimeoutError();
      const [isDown] = await withTimeout(Promise.all(events), DEFAULT_EVAL_TIMEOUT_MS, signal, tooLate);
      if (!isDown) return false;
      await sleep(40, signal);
      return true;
    },

    focus() {
      if (!page.isDestroyed && options.canStealFocus?.()) page.focus();
    },

    async navigate(url: string, wait: NavigateOptions) {
      requireAlive();
      await navigate(page, url, wait, options);
    },
  });
}
