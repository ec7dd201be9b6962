// Names that a user gives to chat accounts and devices. Others see them, so they may hide nothing.
import { utf8Length } from '../base/utf8-length';
import { HVCHAT_LIMITS } from './chat-limits';

export const CHAT_LABEL_MAX_BYTES = HVCHAT_LIMITS.deviceLabelBytes;
export type ChatLabelProblem = 'forbidden_chars' | 'empty' | 'too_long';

// Control characters, and marks without width or that turn the reading direction.
export const HVCHAT_LABEL_FORBIDDEN = /[\0-\x1F\x7F-\x9F\u061C\u200B-\u200F\u202A-\u202E\u2060-\u2069\uFEFF]/;

export function deviceLabelProblem(label: string): ChatLabelProblem | null {
  if (HVCHAT_LABEL_FORBIDDEN.test(label)) return 'forbidden_chars';
  const trimmed = label.trim();
  if (trimmed === '') return 'empty';
  return utf8Length(trimmed) > CHAT_LABEL_MAX_BYTES ? 'too_long' : null;
}

export const cleanDeviceLabel = (raw: string) =>
  raw.replace(new RegExp(HVCHAT_LABEL_FORBIDDEN, 'g'), '').replace(/\s+/g, ' ').trim();
