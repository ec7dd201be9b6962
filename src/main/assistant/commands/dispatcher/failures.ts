// Builds the failures that go back to the hub: a valid code, and one short line.
import type { CommandOutcome } from '../../../../shared/assistant/hub-command';
import { clipChars, singleLine } from '../../../../shared/base/clean-text';
import type { Lang } from '../../../../shared/base/language';
import type { TextParams } from '../../../base/texts/text-lookup';
import { type ResultTextKey, resultText } from './result-texts';

const CODE_PATTERN = /^[A-Za-z0-9][A-Za-z0-9_.:-]{0,63}$/;
const MESSAGE_MAX = 512;
const DETAIL_MAX = 300;

export type Failure = Extract<CommandOutcome, { ok: false }>;

export const failure = (code: string, message: string, retryAtMs: number | null = null): Failure => ({
  ok: false,
  error: {
    code: CODE_PATTERN.test(code.trim()) ? code.trim() : 'failed',
    message: clipChars(singleLine(message), MESSAGE_MAX),
    ...(retryAtMs !== null && { retry_at: new Date(retryAtMs).toISOString() }),
  },
});

/** Failures in the language of the moment. */
export const failuresIn = (lang: () => Lang) => (code: string, key: ResultTextKey, params?: TextParams) =>
  failure(code, resultText(lang(), key, params));

export function detailOf(thrown: unknown): { detail: string } {
  const text = thrown instanceof Error ? `${thrown.name}: ${thrown.message}` : String(thrown);
  return { detail: clipChars(singleLine(text), DETAIL_MAX) || 'error' };
}
