// What is kept of a further account's address: enough for its owner to know it.
import * as v from 'valibot';
import { EmailHint } from './login-records';

const isHint = (text: string): boolean => v.is(EmailHint, text);

/** "a***@example.org"; a hint stays as it is. */
export function emailHintOf(email: unknown): string | null {
  const text = typeof email === 'string' ? email.trim() : '';
  if (isHint(text)) return text;
  const at = text.lastIndexOf('@');
  const hint = `${[...text][0]}***@${text.slice(at + 1).toLowerCase()}`;
  return at > 0 && !/\s/.test(text) && isHint(hint) ? hint : null;
}
