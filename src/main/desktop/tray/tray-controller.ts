// The icon in the desktop's panel: it keeps the application within reach while its window is closed.
import type { Host, Image, Tray } from '../../../host/api';
import type { Settings } from '../../../shared/app/settings';
import { attemptAsync } from '../../../shared/base/attempt';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import { resolveTrayLook, type TrayFacts, type TrayLook } from './tray-look';
import { buildTrayMenu, type TrayMenuActions, type TrayShare } from './tray-menu';

// When the application starts at login, the panel may come up after it.
const TRY_AGAIN_MS = [3_000, 10_000, 60_000];

export type TrayPrivacy = { available: boolean; active: boolean; onToggle: () => unknown };
export type TrayScreenShare = { shares: readonly TrayShare[]; onStop: (target: string) => unknown };

export type TrayControllerDeps = {
  host: Pick<Host, 'createTray' | 'createMenu'> & { app: Pick<Host['app'], 'platform'> };
  icon: (isUnread: boolean) => Promise<Image>;
  settings: Pick<SettingsService, 'get' | 'update'>;
  lang: () => Lang;
  timers: Timers;
  log: Logger;
  isLocked: () => boolean;
  canLock: () => boolean;
  isPaired: () => boolean;
  onToggleWindow: () => void;
  onShowWindow: () => void;
  onLockNow: () => void;
  onOpenActivity: () => void;
  onQuit: () => void;
  /** The desktop has no tray, and none is expected any more. */
  onMissing: () => void;
};
export type TrayController = ReturnType<typeof createTrayController>;

export function createTrayController(deps: TrayControllerDeps) {
  const { host, settings, lang, timers, log } = deps;
  const isMac = host.app.platform === 'darwin';
  let tray: Tray | null = null;
  let isDestroyed = false;
  let cancelRetry: CancelTimer = () => {};
  let look: TrayLook = { tooltip: '', text: '', isUnread: false };
  let unread: Pick<TrayFacts, 'unread' | 'hasDot' | 'hasNotice'> = { unread: 0, hasDot: false, hasNotice: false };
  let privacy: TrayPrivacy | null = null;
  let sharing: TrayScreenShare | null = null;
  let isLiveViewActive = false;

  /** A lock that cannot be read is closed; other facts then only shorten the menu. */
  function read(fallback: boolean, ask: () => boolean): boolean {
    try {
      return ask();
    } catch {
      return fallback;
    }
  }
  const isLocked = () => read(true, deps.isLocked);

  /** Nobody waits for what a menu entry does. */
  const runEntry = (problem: string, run: () => unknown) =>
    void attemptAsync(run, (err) => log.error(problem, { err }));

  function toggleSetting(change: (current: Settings) => Parameters<SettingsService['update']>[0]) {
    if (isLocked()) return; // the menu may have been open before
    runEntry('pengaturan dari tray gagal disimpan', () => settings.update(change(settings.get())));
  }

  const actions: TrayMenuActions = {
    show: deps.onShowWindow,
    quit: deps.onQuit,
    lock: deps.onLockNow,
    openActivity: deps.onOpenActivity,
    togglePrivacy: () => runEntry('Layar Privasi dari tray gagal', () => privacy?.onToggle()),
    toggleDoNotDisturb: () =>
      toggleSetting(({ doNotDisturb }) => ({ doNotDisturb: { enabled: !doNotDisturb.enabled } })),
    toggleAi: () => toggleSetting(({ ai }) => ({ ai: { enabled: !ai.enabled } })),
    stopShare: (target) => runEntry('Hentikan berbagi layar dari tray gagal', () => sharing?.onStop(target)),
  };

  function updateLook() {
    if (!tray) return;
    const previous = look;
    look = resolveTrayLook(
      {
        ...unread,
        isPrivacyActive: privacy?.active === true,
        isScreenShared: sharing !== null,
        isLiveViewActive,
      },
      lang(),
    );
    if (look.tooltip !== previous.tooltip) tray.setTooltip(look.tooltip);
    if (isMac && look.text !== previous.text) tray.setText(look.text);
    if (look.isUnread !== previous.isUnread) void updateImage(look.isUnread);
  }

  async function updateImage(isUnread: boolean) {
    const image = await deps.icon(isUnread);
    if (look.isUnread === isUnread) tray?.setImage(image);
  }

  function updateMenu() {
    if (!tray) return;
    const { ai, doNotDisturb } = settings.get();
    const entries = buildTrayMenu(
      {
        isLocked: isLocked(),
        canLock: read(false, deps.canLock),
        isPaired: read(false, deps.isPaired),
        isAiEnabled: ai.enabled,
        isDoNotDisturb: doNotDisturb.enabled,
        isPrivacyAvailable: privacy?.available === true,
        isPrivacyActive: privacy?.active === true,
        shares: sharing?.shares ?? [],
      },
      actions,
      lang(),
    );
    tray.setMenu(host.createMenu(entries));
  }

  function refresh() {
    updateLook();
    updateMenu();
  }

  async function open(attempts: readonly number[]) {
    const image = await deps.icon(false);
    if (isDestroyed || tray) return;
    try {
      tray = host.createTray(image);
    } catch (err) {
      const [delayMs, ...later] = attempts;
      if (delayMs === undefined) {
        log.info('tray tidak bisa dibuat', { reason: (err as Error).message });
        deps.onMissing();
      } else cancelRetry = timers.after(delayMs, () => void open(later));
      return;
    }
    if (!isMac) {
      tray.onClicked(deps.onToggleWindow); // on macOS a click opens the menu
      tray.onDoubleClicked(deps.onShowWindow);
    }
    refresh();
  }

  return Object.freeze({
    start: () => void open(TRY_AGAIN_MS),
    /** The user finds the application there when its window is closed. */
    exists: () => tray?.isInPanel === true,
    /** After a change of the lock, the language, the link to the hub, or a switch that the menu shows. */
    refreshMenu: refresh,
    setUnread(count: number, hasDot = false, hasNotice = false) {
      unread = { unread: count, hasDot, hasNotice };
      updateLook();
    },
    setLiveView(isActive: boolean) {
      isLiveViewActive = isActive;
      updateLook();
    },
    setScreenShare(next: TrayScreenShare | null) {
      sharing = next && next.shares.length > 0 ? next : null;
      refresh();
    },
    setPrivacy(next: TrayPrivacy) {
      privacy = next;
      refresh();
    },
    destroy() {
      isDestroyed = true;
      cancelRetry();
      tray?.destroy();
      tray = null;
    },
  });
}
