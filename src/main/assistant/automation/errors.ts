// How page automation fails. Only an `AutomationError` reaches the hub, with its code and its text.
import { clipCodePoints, shortenText } from '../../../shared/base/cut-text';
import type { Lang } from '../../../shared/base/language';
import { type AutomationTextKey, automationText } from './error-texts';

export const MAX_ERROR_MESSAGE = 512;

export class AutomationError extends Error {
  override readonly name = 'AutomationError';
  readonly code: string;
  /** An earlier try would be refused again. */
  readonly retryAt: number | null;
  readonly textIn: (lang: Lang) => string;

  /** A text that needs more than its key is given as a function. */
  constructor(code: string, text: AutomationTextKey | ((lang: Lang) => string), retryAt: number | null = null) {
    const say = typeof text === 'string' ? (lang: Lang) => automationText(lang, text) : text;
    const textIn = (lang: Lang) => shortenText(say(lang), MAX_ERROR_MESSAGE);
    super(textIn('id')); // for the log
    this.code = code;
    this.retryAt = retryAt;
    this.textIn = textIn;
  }
}

/** Why a command may not go on, in words for its caller. */
export type Refusal = { readonly code: string; readonly message: string; readonly retryAt?: number | null };

export class PageScriptError extends Error {
  override readonly name = 'PageScriptError';
}

/** The document went away under a call: the page has loaded anew, or its process has ended. */
export class PageGoneError extends Error {
  override readonly name = 'PageGoneError';

  constructor() {
    super('dokumen halaman layanan sudah tidak ada');
  }
}

export class EvalTimeoutError extends Error {
  override readonly name = 'EvalTimeoutError';

  constructor(message = 'evaluasi halaman melewati batas waktu') {
    super(message);
  }
}

export class ChatChangedError extends Error {
  override readonly name = 'ChatChangedError';

  constructor() {
    super('chat yang terbuka berubah');
  }
}

export const isAutomationError = (value: unknown): value is AutomationError => value instanceof AutomationError;
export const hasCode = (value: unknown, code: string) => isAutomationError(value) && value.code === code;

export function isAbortLike(value: unknown): boolean {
  const name = (value as { name?: unknown } | null | undefined)?.name;
  return name === 'AbortError' || name === 'TimeoutError';
}

export function abortReason({ reason }: AbortSignal): Error {
  if (reason instanceof Error) return reason;
  return Object.assign(new Error(typeof reason === 'string' ? reason : 'dibatalkan'), { name: 'AbortError' });
}

export function throwIfAborted(signal?: AbortSignal) {
  if (signal?.aborted) throw abortReason(signal);
}

/** For the details of a log line. */
export function errorName(error: unknown): string {
  if (isAutomationError(error)) return `${error.code}: ${error.message}`;
  return error instanceof Error ? `${error.name}: ${clipCodePoints(error.message, 200)}` : 'unknown';
}

export const guardRejected = ({ code, message, retryAt }: Refusal) => new AutomationError(code, () => message, retryAt);

export const chatInUseError = () => new AutomationError('chat_in_use', 'chatInUse');

export const ambiguousChatError = () => new AutomationError('ambiguous_chat', 'sameNames');
