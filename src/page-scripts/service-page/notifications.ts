// What the page wants to show as a notification goes to the core, and clicks come back.

import { shortenText } from '../../shared/base/cut-text';
import { isRecord } from '../../shared/base/identifiers';
import type { ServiceNotificationMessage } from '../../shared/services/page-message-schemas';
import { SERVICE_NOTIFICATION_LIMITS } from '../../shared/services/page-messages';
import type { Core } from '../first-script/core';
import type { Guards } from '../first-script/guards';
import { createRateLimit } from '../first-script/rate-limit';

/** More than a notification can show, and less than the core takes. */
const MAX_CHARS = { title: 256, body: 1_024, tag: 128, iconAddress: 2_048 };
const RATE = { max: 20, windowMs: 10_000 };
const PICTURE = /^data:image\/(?:png|jpeg|gif|webp|svg\+xml|x-icon|vnd\.microsoft\.icon);/i;

const cleanText = (value: unknown, maxChars: number) =>
  typeof value === 'string' ? shortenText(value.replace(/\p{Cc}+/gu, ' ').trim(), maxChars) : '';

const isUsableIcon = (icon: unknown): icon is string =>
  typeof icon === 'string' &&
  (/^https?:\/\//i.test(icon)
    ? icon.length <= MAX_CHARS.iconAddress
    : PICTURE.test(icon) && icon.length <= SERVICE_NOTIFICATION_LIMITS.icon);

/** Null when there is nothing to read in it. */
export function parseNotification(raw: unknown): Omit<ServiceNotificationMessage, 'id'> | null {
  if (!isRecord(raw)) return null;
  const title = cleanText(raw['title'], MAX_CHARS.title);
  const body = cleanText(raw['body'], MAX_CHARS.body);
  const tag = cleanText(raw['tag'], MAX_CHARS.tag);
  const { icon, actions } = raw;
  if (!title && !body) return null;
  return {
    title,
    body,
    silent: raw['silent'] === true,
    ...(isUsableIcon(icon) && { icon }),
    ...(tag && { tag }),
    ...(raw['requireInteraction'] === true && { requireInteraction: true }),
    ...(Number.isInteger(actions) &&
      Number(actions) > 0 && { actions: Math.min(Number(actions), SERVICE_NOTIFICATION_LIMITS.actions) }),
  };
}

export function forwardNotifications(guards: Pick<Guards, 'hear' | 'tell'>, core: Pick<Core, 'send' | 'onMessage'>) {
  const maySend = createRateLimit(RATE.max, RATE.windowMs);
  // Numbers begin anew in each document, and clicks on notifications of the last one may still come.
  const prefix = `${Date.now().toString(36)}-`;
  const sent = new Set<unknown>();

  guards.hear('notificationShown', (raw) => {
    const notification = parseNotification(raw);
    if (!notification || !maySend()) return;
    const { number } = raw as { number: number };
    sent.add(number);
    core.send('svc:notification', [{ id: prefix + number, ...notification }]);
  });
  guards.hear('notificationClosed', (number) => {
    if (sent.delete(number)) core.send('svc:notification-close', [prefix + number]);
  });
  core.onMessage('svc:notification-click', ({ id }) => {
    if (id.startsWith(prefix)) guards.tell('clickNotification', Number(id.slice(prefix.length)));
    window.focus();
  });
}
