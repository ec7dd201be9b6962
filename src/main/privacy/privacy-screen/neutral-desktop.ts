// While the privacy screen is on, nothing around the window may give the application away: title, tray, badge and
// notifications turn neutral.
import type { Window } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import type { ToastMessage } from '../../../shared/bridge/ui-messages';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { t } from '../../base/texts/texts';
import type { BadgeController } from '../../desktop/icons/badge-controller';
import type { NotificationCenter } from '../../desktop/notifications/notification-center';
import type { TrayController } from '../../desktop/tray/tray-controller';
import type { LockService } from '../lock/contract';
import type { PrivacyScreen } from './contract';
import { togglePrivacyFromMain } from './toggle-from-main';

const AI_HOLD_SOURCE = 'privacy-screen';

export type NeutralDesktopDeps = {
  screen: PrivacyScreen;
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  lock: Pick<LockService, 'serviceNotificationMode' | 'setAiHold'>;
  notifications: Pick<NotificationCenter, 'setGates' | 'closeAllForLock' | 'releaseHeld' | 'discardHeld'>;
  tray: Pick<TrayController, 'setPrivacy'>;
  badge: Pick<BadgeController, 'setHidden'>;
  window: () => Window | null;
  showWindow: () => void;
  notify: (notice: ToastMessage) => void;
  lang: () => Lang;
  log: Pick<Logger, 'warn'>;
};

/** Answers the function that undoes it. */
export function keepDesktopNeutral(deps: NeutralDesktopDeps): Unsubscribe {
  const { screen, settings, lock, notifications, tray, badge, notify, lang, log } = deps;
  let isNeutral = false;

  /** None of them may keep the others from their turn. */
  const step = (failure: string, work: () => void) => attempt(work, (err) => log.warn(failure, { err }));
  const onToggle = () => togglePrivacyFromMain(screen, { notify, log });

  const applyTitle = () =>
    step('judul jendela gagal diganti', () => {
      const window = deps.window();
      if (!window || window.isDestroyed) return;
      window.setTitle(isNeutral ? t(lang(), 'privacy.neutralTitle') : window.page?.title || APP_NAME);
    });

  const syncAiHold = () =>
    lock.setAiHold(AI_HOLD_SOURCE, screen.isActive() && !settings.get().privacyScreen.keepAiRunning);

  function sync() {
    const { available, active } = screen.status();
    step('tray Layar Privasi gagal diperbarui', () =>
      tray.setPrivacy({ available: available || active, active, onToggle }),
    );
    if (active !== isNeutral) {
      isNeutral = active;
      applyTitle();
      step('lencana gagal diperbarui', () => badge.setHidden(active));
      step(
        'notifikasi gagal mengikuti Layar Privasi',
        active ? notifications.closeAllForLock : notifications.releaseHeld,
      );
    }
    syncAiHold();
  }

  notifications.setGates({
    privacyMode: screen.notificationMode,
    serviceLockNotice: (id) => lock.serviceNotificationMode(id),
    onHeldChange: screen.setHeldCount,
  });
  const endings = createEndings([
    screen.onChange(sync),
    screen.onExitRequested(deps.showWindow),
    settings.onChange((next, previous) => {
      if (isNeutral && next.language !== previous.language) applyTitle();
    }),
  ]);
  sync();

  return () => {
    endings.endAll();
    notifications.setGates(null);
    notifications.discardHeld();
    lock.setAiHold(AI_HOLD_SOURCE, false);
    if (!isNeutral) return;
    isNeutral = false;
    applyTitle();
  };
}
