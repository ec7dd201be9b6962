// What people type where a name or a number is asked for.
import { cleanDeviceLabel, clipChatLabel } from '../../../../shared/chat/chat-labels';

export type UsernameProblem = 'too_short' | 'too_long' | 'bad_chars' | 'bad_start';

export const normalizeUsername = (typed: string) => typed.replace(/^@+/, '').toLowerCase().replace(/\s+/g, '');

export function usernameProblem(username: string): UsernameProblem | null {
  if (username.length < 3) return 'too_short';
  if (username.length > 30) return 'too_long';
  if (!/^[a-z0-9_]+$/.test(username)) return 'bad_chars';
  return /^[0-9]/.test(username) ? 'bad_start' : null;
}

/** Keeps a field for the name of an account or a device clean on every change. A blank at its end may go on. */
export function sanitizeLabelInput(typed: string): string {
  const clean = cleanDeviceLabel(typed.replace(/\s/g, ' '));
  return clipChatLabel(clean !== '' && /\s$/.test(typed) ? `${clean} ` : clean);
}

/** Groups of five are easy to read out. */
export const groupDigits = (text: string) => text.replace(/\s+/g, '').match(/.{1,5}/g) ?? [];
