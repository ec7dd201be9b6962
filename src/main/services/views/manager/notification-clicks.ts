// Hands a click on a service's notification to its page, which opens the chat. Automation must not be interrupted, so
// clicks wait until it is done.
import { isWithin } from '../../../base/limits/rate-gate';
import type { StandIns } from '../focus/stand-ins';
import type { ServiceAddresses } from '../service-addresses';
import type { ViewEntry } from '../service-view';
import { livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

/**
 * When more clicks than this wait for one view, the oldest are dropped.
 */
const CLICK_QUEUE_MAX = 5;
const CLICK_QUEUE_TTL_MS = 60_000;

export type NotificationClicks = ReturnType<typeof createNotificationClicks>;
export type NotificationClicksDeps = {
  application: Pick<ViewsDeps, 'log' | 'now'>;
  stage: Stage;
  addresses: Pick<ServiceAddresses, 'isOwnPage'>;
  standIns: Pick<StandIns, 'noteAstray'>;
};

export function createNotificationClicks({ application, stage, addresses, standIns }: NotificationClicksDeps) {
  const { log, now } = application;
  // Keyed by the view entry and not by the service's id, so waiting clicks are not passed on to a
  // later view of the same service, and go when the entry does.
  const waiting = new WeakMap<ViewEntry, ReadonlyArray<{ notificationId: string; at: number }>>();

  // Checks the page again because a click may have waited: in the meantime the view can have begun
  // to close, or the page can have moved to an address outside its service.
  function deliver(view: ViewEntry, notificationId: string) {
    const { id, page, input } = view;
    if (view.isClosing || page.isDestroyed) return;
    if (!addresses.isOwnPage(id, page.url)) {
      log.debug('klik notifikasi: halaman di luar host layanan, hanya mengaktifkan view', { id });
      return;
    }
    input.gestureAt = now(); // the page may open a window in answer
    standIns.noteAstray(id);
    page.send('svc:notification-click', { id: notificationId });
  }

  return Object.freeze({
    deliverNotificationClick(id: string, notificationId: string) {
      const view = livingView(stage, id);
      if (!view) return;
      if (view.automation === null) {
        deliver(view, notificationId);
        return;
      }
      // Five clicks and a new one make six; slice(-5) then drops the oldest and keeps the others
      // in order.
      waiting.set(view, [...(waiting.get(view) ?? []), { notificationId, at: now() }].slice(-CLICK_QUEUE_MAX));
      log.debug('klik notifikasi ditahan selama otomasi', { id });
    },
    /** Automation gave the page back. */
    deliverWaiting(view: ViewEntry) {
      // Age counts from the click, not from the start of automation. A click that waited 10
      // seconds is delivered, one that waited 90 seconds is dropped without a word.
      const clicks = (waiting.get(view) ?? []).filter(({ at }) => isWithin(at, CLICK_QUEUE_TTL_MS, now()));
      // The queue is emptied before anything is sent, so a second call cannot deliver the same
      // click again.
      waiting.delete(view);
      for (const { notificationId } of clicks) deliver(view, notificationId);
    },
  });
}
