// Takes a page's notification as the sign of an incoming message: for the send guard always, for the assistant where
// the user has allowed it.
import { attempt } from '../../../../shared/base/attempt';
import { clipChars, multiLine, printableLabel } from '../../../../shared/base/clean-text';
import { LIMITS } from '../../../../shared/base/identifiers';
import type { ServiceInstance } from '../../../../shared/services/service';
import { uuidv7 } from '../../../base/ids/uuidv7';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { ServiceNotification } from '../../../desktop/notifications/notification-center';
import { isHubNamed } from '../hub-named';
import type { EventOutbox } from './event-outbox';

const BELIEVABLE_DISTANCE_MS = 60 * 60_000;

export type IncomingMessagesDeps = {
  outbox: Pick<EventOutbox, 'enqueue' | 'retainAccounts'>;
  registry: { list(): readonly ServiceInstance[] };
  /** The assistant and forwarding are on, this device is paired, and the hub takes events from this version. */
  mayForward(): boolean;
  aiBlockedFor(serviceId: string): boolean;
  /** No kill rule stands against it. */
  eventsAllowed(serviceId: string): boolean;
  observeIncoming(serviceId: string, chat: string, atMs: number): void;
  now: () => number;
  log: Logger;
};

export function createIncomingMessages(deps: IncomingMessagesDeps) {
  const { outbox, registry, mayForward, aiBlockedFor, eventsAllowed, observeIncoming, now, log } = deps;
  const quietLog = createQuietLog(log, now);

  const isReadable = ({ id, ai }: ServiceInstance) => ai.read && !aiBlockedFor(id);

  function forward(service: ServiceInstance, { title, body }: ServiceNotification, atMs: number) {
    if (!mayForward() || !isReadable(service) || !isHubNamed(service) || !eventsAllowed(service.id)) return;
    const label = (text: string) => printableLabel(text, LIMITS.eventChatChars);
    outbox.enqueue(uuidv7(now()), atMs, {
      service: service.type,
      account: service.id,
      chat: label(title) || label(service.name) || service.type,
      preview: clipChars(multiLine(body), LIMITS.eventPreviewChars),
    });
  }

  return Object.freeze({
    onNotification(notification: ServiceNotification): void {
      const service = registry.list().find(({ id }) => id === notification.serviceId);
      if (!service) return;
      const atMs = Math.abs(notification.at - now()) <= BELIEVABLE_DISTANCE_MS ? notification.at : now();
      const chat = notification.title.trim();
      attempt(
        () => chat && observeIncoming(service.id, chat, atMs),
        (error) => quietLog.warn('evidence', 'bukti pesan masuk gagal dicatat pagar kirim', { error }),
      );
      forward(service, notification, atMs);
    },
    /** Drops the waiting events of services that the assistant may no longer read. */
    retainReadable(): void {
      const readable = registry.list().filter(isReadable);
      outbox.retainAccounts(new Set(readable.map(({ id }) => id)));
    },
  });
}
