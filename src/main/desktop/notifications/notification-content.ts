// What notifications say, from the full message down to nothing that gives anything away.

import { shortenToCharacters } from '../../../shared/base/cut-text';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import { t } from '../../base/texts/texts';
import { cleanText } from './plain-text';

export const MAX_TITLE_CHARS = 256;
export const MAX_BODY_CHARS = 1024;
const MAX_ACCOUNT_CHARS = 64;
const SEPARATOR_CHARS = 3; // " · "

export type NotificationContent = { title: string; body: string };

export const serviceTitle = (name: string): string => cleanText(name, MAX_TITLE_CHARS) || APP_NAME;

export function messageContent(message: NotificationContent, serviceName: string, lang: Lang): NotificationContent {
  return {
    title: cleanText(message.title, MAX_TITLE_CHARS) || serviceTitle(serviceName),
    body: cleanText(message.body, MAX_BODY_CHARS) || t(lang, 'notif.newMessage'),
  };
}

/** Who has news, but not what they are. */
export function newsContent(serviceName: string, count: number, lang: Lang): NotificationContent {
  const body = count > 1 ? t(lang, 'privacy.newMessages', { count }) : t(lang, 'notif.newMessage');
  return { title: serviceTitle(serviceName), body };
}

/** Not even whose news they are. */
export const genericContent = (lang: Lang): NotificationContent => ({
  title: t(lang, 'privacy.genericTitle'),
  body: t(lang, 'privacy.genericBody'),
});

/** Names the account when the user has several services of one kind. */
export function accountTitle(title: string, serviceName: string, servicesOfKind: number, lang: Lang): string {
  const account = cleanText(serviceName, MAX_ACCOUNT_CHARS);
  const plain = cleanText(title, MAX_TITLE_CHARS);
  const isNamed = plain === account || plain === cleanText(serviceName, MAX_TITLE_CHARS);
  if (servicesOfKind < 2 || !account || !plain || isNamed) return plain;
  const room = MAX_TITLE_CHARS - [...account].length - SEPARATOR_CHARS;
  return t(lang, 'notif.accountTitle', { title: shortenToCharacters(plain, room), account });
}
