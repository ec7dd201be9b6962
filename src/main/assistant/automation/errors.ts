// How page automation fails. Only an `AutomationError` reaches the hub, with its code and its text.
import { clipCodePoints, shortenText } from '../../../shared/base/cut-text';

export const MAX_ERROR_MESSAGE = 512;

export class AutomationError extends Error {
  override readonly name = 'AutomationError';
  readonly code: string;
  /** An earlier try would be refused again. */
  readonly retryAt: number | null;

  constructor(code: string, message: string, retryAt: number | null = null) {
    super(shortenText(message, MAX_ERROR_MESSAGE));
    this.code = code;
    this.retryAt = retryAt;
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
    super('halaman layanan dimuat ulang atau berhenti di tengah perintah');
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

export const guardRejected = ({ code, message, retryAt }: Refusal) => new AutomationError(code, message, retryAt);

export const chatInUseError = () =>
  new AutomationError(
    'chat_in_use',
    'pengguna sedang mengubah, membalas, atau meneruskan pesan di chat yang terbuka, dan itu tidak boleh terganggu',
  );

export const ambiguousChatError = () =>
  new AutomationError('ambiguous_chat', 'ada beberapa chat bernama sama; pakai nomor telepon atau @username');
