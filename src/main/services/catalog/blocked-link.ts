// What the user is told about an e-mail or telephone link, which no service view opens.

import { clipCodePoints } from '../../../shared/base/cut-text';
import type { Lang } from '../../../shared/base/language';
import { TOAST_COPY_TEXT_MAX, type ToastMessage } from '../../../shared/bridge/ui-messages';
import { t } from '../../base/texts/texts';

// Controls, and marks that would show the copied text in another order than it has.
const COPY_UNSAFE = /[\p{Cc}\p{Bidi_Control}]/gu;

type BlockedLink = { kind: 'mailto' | 'tel'; copyText: string };

function decodePercent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export function blockedLinkNotice(address: unknown): BlockedLink | null {
  const link = typeof address === 'string' ? /^\s*(mailto|tel):([^?#]*)/i.exec(address) : null;
  if (!link) return null;
  const value = decodePercent(link[2]!.trim()).replace(COPY_UNSAFE, '').replace(/^\/+/, '').trim();
  return {
    kind: link[1]!.toLowerCase() === 'tel' ? 'tel' : 'mailto',
    copyText: clipCodePoints(value, TOAST_COPY_TEXT_MAX),
  };
}

export function blockedLinkToast(address: string, lang: Lang): ToastMessage | null {
  const link = blockedLinkNotice(address);
  if (!link) return null;
  const message = t(lang, link.kind === 'tel' ? 'toast.telBlocked' : 'toast.mailtoBlocked');
  return { kind: 'info', message, ...(link.copyText && { copyText: link.copyText }) };
}
