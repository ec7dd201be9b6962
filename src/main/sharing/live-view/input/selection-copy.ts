// Reads what is selected in a page, for a viewer. This computer's clipboard is never touched.
import { isRecord } from '../../../../shared/base/identifiers';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { CopyOutcome } from './contract';

export const LIVE_VIEW_COPY_WORLD_ID = 1_998;
const { copyMaxChars } = LIVE_VIEW_LIMITS;
/** Just too long even where each letter takes two units. */
const READ_LIMIT = copyMaxChars * 2 + 2;

/** Answers `b`: a password, and `t`: the text. */
export const LIVE_VIEW_COPY_SCRIPT = `(() => {
  try {
    let field = document.activeElement;
    while (field?.shadowRoot?.activeElement) field = field.shadowRoot.activeElement;
    if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) {
      return { b: false, t: String(getSelection() ?? '').slice(0, ${READ_LIMIT}) };
    }
    if (field.type === 'password') return { b: true, t: '' };
    const start = field.selectionStart ?? 0;
    return { b: false, t: field.value.slice(start, Math.min(field.selectionEnd ?? 0, start + ${READ_LIMIT})) };
  } catch {
    return { b: false, t: '' };
  }
})()`;

export function copyOutcome(raw: unknown): CopyOutcome {
  if (!isRecord(raw) || raw['b'] === true) return { error: 'blocked' };
  const text = raw['t'];
  if (typeof text !== 'string' || text === '') return { error: 'empty' };
  return text.length > copyMaxChars * 2 || [...text].length > copyMaxChars ? { error: 'too_long' } : { text };
}
