// Names that a user gives to chat accounts and devices. Others see them, so they may hide nothing.
import { WITHOUT_WIDTH } from '../base/invisible-characters';
import { utf8Bytes } from '../base/utf8-length';
import { HVCHAT_LIMITS } from './chat-limits';

export const CHAT_LABEL_MAX_BYTES = HVCHAT_LIMITS.deviceLabelBytes;
export type ChatLabelProblem = 'forbidden_chars' | 'empty' | 'too_long';

export const HVCHAT_LABEL_FORBIDDEN = new RegExp(String.raw`[\p{Cc}\p{Bidi_Control}${WITHOUT_WIDTH}]`, 'u');

export function deviceLabelProblem(label: string): ChatLabelProblem | null {
  if (HVCHAT_LABEL_FORBIDDEN.test(label)) return 'forbidden_chars';
  const trimmed = label.trim();
  if (trimmed === '') return 'empty';
  return utf8Bytes(trimmed) > CHAT_LABEL_MAX_BYTES ? 'too_long' : null;
}

/** To so many bytes, by whole characters. */
export function clipChatLabel(label: string, maxBytes: number = CHAT_LABEL_MAX_BYTES): string {
  const characters = [...label];
  while (utf8Bytes(characters.join('')) > maxBytes) characters.pop();
  return characters.join('');
}

export const cleanDeviceLabel = (raw: string) =>
  raw.replace(new RegExp(HVCHAT_LABEL_FORBIDDEN, 'gu'), '').replace(/\s+/g, ' ').trim();
