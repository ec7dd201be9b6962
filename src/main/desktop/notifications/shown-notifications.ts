// The notifications on the screen and in the system's list, so that each can be closed again.
import type { Notification, NotificationOptions, Notifications } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';

const MAX_ACTIVE = 200;

/** Whose notification it is; without a service it is the application's own. */
export type NotificationOwner = { serviceId?: string; pageNotificationId?: string; tag?: string };

export type ShownNotificationsDeps = {
  notifications: Pick<Notifications, 'isSupported' | 'create'>;
  lang: () => Lang;
  log: Logger;
};

export function createShownNotifications({ notifications, lang, log }: ShownNotificationsDeps) {
  /** From the oldest to the newest; null while its picture is still being drawn. */
  const shown = new Map<NotificationOwner, Notification | null>();
  let isMissingTold = false;

  function tellMissing() {
    if (isMissingTold) return;
    isMissingTold = true;
    log.info('desktop ini tidak menampilkan notifikasi');
  }

  return Object.freeze({
    /** Whoever closes the notifications from now on closes this one too, even before it is shown. */
    announce(owner: NotificationOwner) {
      shown.set(owner, null);
      for (const oldest of shown.keys()) {
        if (shown.size <= MAX_ACTIVE) break;
        shown.delete(oldest);
      }
    },

    /** Does nothing when it was closed meanwhile. */
    show(
      owner: NotificationOwner,
      options: NotificationOptions,
      onClick: () => void,
      onAction?: (index: number) => void,
    ) {
      if (!shown.has(owner)) return;
      if (!notifications.isSupported) {
        shown.delete(owner);
        tellMissing();
        return;
      }
      try {
        // Not the application's name, which the privacy screen hides.
        const notification = notifications.create({ ...options, clickText: t(lang(), 'notif.open') });
        notification.onClicked(() => {
          shown.delete(owner);
          try {
            onClick();
          } catch (err) {
            log.error('aksi klik notifikasi gagal', { err });
          }
        });
        if (onAction) notification.onAction(onAction);
        notification.onClosed((reason) => {
          if (reason !== 'timedOut') shown.delete(owner); // else it waits in the system's list
        });
        notification.onFailed(({ error }) => {
          shown.delete(owner);
          log.warn('notifikasi native gagal tampil', { error });
        });
        shown.set(owner, notification);
        notification.show();
      } catch (err) {
        shown.delete(owner);
        log.warn('notifikasi native tidak bisa dibuat', { err });
      }
    },

    close(isMeant: (owner: NotificationOwner) => boolean) {
      for (const [owner, notification] of [...shown]) {
        if (!isMeant(owner)) continue;
        shown.delete(owner);
        notification?.close();
      }
    },

    /** The system has put another in their place, or nobody is there any more to hear of them. */
    forget(isMeant: (owner: NotificationOwner) => boolean) {
      for (const owner of [...shown.keys()]) if (isMeant(owner)) shown.delete(owner);
    },
  });
}
