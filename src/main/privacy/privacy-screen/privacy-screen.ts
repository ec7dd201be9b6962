// Knows whether the window poses as a market dashboard, and who may end that.
import type { Settings } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import { effectiveWatchlist, type MarketQuery } from '../../../shared/privacy/market';
import type { PrivacyScreenStatus } from '../../../shared/privacy/privacy-screen-status';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import type { LockService } from '../lock/contract';
import type { MarketRequest, PrivacyScreen } from './contract';
import { checkExit } from './exit-check';
import type { MarketFeed } from './market/market-feed';
import type { PrivacyKey } from './privacy-key';

/** One press may reach both the window and the desktop's shortcut. */
const TOGGLE_DEBOUNCE_MS = 400;

export type PrivacyScreenDeps = {
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  lock: Pick<LockService, 'status' | 'onChange' | 'unlock' | 'unlockWithBiometric' | 'privacyHold' | 'setPrivacyHold'>;
  key: PrivacyKey;
  feed: MarketFeed;
  lang: () => Lang;
  now: () => number;
  timers: Pick<Timers, 'monotonicMs'>;
  log: Pick<Logger, 'info' | 'warn'>;
};

export function createPrivacyScreen(deps: PrivacyScreenDeps): PrivacyScreen {
  const { settings, lock, key, feed, lang, now, timers, log } = deps;
  const changed = createEvent<PrivacyScreenStatus>((err) => log.warn('pendengar Layar Privasi gagal', { err }));
  const exitRequested = createEvent<void>((err) => log.warn('pendengar permintaan keluar gagal', { err }));
  const endings = createEndings();
  /** Null while the screen is off. */
  let since = readHold();
  let isHoldStored = since !== null;
  let heldNotifications = 0;
  let toggledAtMs = Number.NEGATIVE_INFINITY;
  let focus: MarketRequest = {};
  let isStarted = false;

  const own = () => settings.get().privacyScreen;
  const isActive = () => since !== null;
  const hasSecret = () =>
    attempt(
      () => lock.status().configured,
      () => settings.get().lock.enabled,
    );
  const exitRequiresAuth = () => own().exitRequiresAuth && hasSecret();
  const requiresAuthNow = () => isActive() && exitRequiresAuth();

  function readHold(): string | null {
    try {
      const heldSince = lock.privacyHold();
      if (heldSince !== null) log.info('Layar Privasi dipulihkan setelah aplikasi dibuka lagi (keluar butuh PIN)');
      return heldSince;
    } catch (err) {
      log.warn('penanda Layar Privasi tidak terbaca', { err });
      return null;
    }
  }

  /** Quitting must be no way around the secret. */
  function syncHold() {
    const isWanted = requiresAuthNow();
    if (isWanted === isHoldStored) return;
    isHoldStored = isWanted; // first: the lock may tell of its change at once
    try {
      lock.setPrivacyHold(isWanted);
    } catch (err) {
      isHoldStored = !isWanted;
      log.warn('penanda Layar Privasi gagal disimpan', { err });
    }
  }

  const status = (): PrivacyScreenStatus => ({
    active: isActive(),
    available: own().enabled,
    unavailableReason: own().enabled ? null : 'disabled',
    since,
    exitRequiresAuth: exitRequiresAuth(),
    shortcut: key.describe(own()),
    heldNotifications,
  });

  /** The chats go before anything waits for the disk. */
  function announce() {
    changed.emit(status());
    syncHold();
  }

  const query = (): MarketQuery => ({
    symbols: effectiveWatchlist(own().watchlist),
    quote: focus.quote ?? own().quote,
    klines: focus.klines ?? null,
    interval: focus.interval ?? '1h',
  });

  function enter() {
    if (isActive()) return status();
    if (!own().enabled) throw new CoreError('invalid_argument', t(lang(), 'privacy.disabled'));
    since = new Date(now()).toISOString();
    announce();
    log.info('Layar Privasi aktif');
    feed.start(query());
    return status();
  }

  function leave(reason: 'exit' | 'disabled') {
    if (!isActive()) return;
    since = null;
    feed.stop();
    log.info('Layar Privasi selesai', { reason });
    announce();
  }

  function toggle() {
    if (timers.monotonicMs() - toggledAtMs < TOGGLE_DEBOUNCE_MS) return status();
    toggledAtMs = timers.monotonicMs();
    if (!isActive()) enter();
    else if (exitRequiresAuth()) exitRequested.emit();
    else leave('exit');
    return status();
  }

  const applyShortcuts = () => key.apply(own(), { onPressed: toggle, onChanged: announce });

  function settingsChanged(next: Settings, previous: Settings) {
    const [after, before] = [next.privacyScreen, previous.privacyScreen];
    if (JSON.stringify(after) === JSON.stringify(before) && next.lock.enabled === previous.lock.enabled) return;
    applyShortcuts();
    if (!after.enabled) leave('disabled');
    if (after.quote !== before.quote) focus = { ...focus, quote: undefined };
    feed.focus(query());
    announce();
  }

  return Object.freeze<PrivacyScreen>({
    status,
    onChange: changed.on,
    enter,
    async exit(auth) {
      const refusal = requiresAuthNow() ? await checkExit(auth, lock) : null;
      if (refusal && isActive()) return refusal;
      leave('exit');
      return { ok: true, status: status() };
    },
    toggle,
    onExitRequested: exitRequested.on,
    async market({ quote = focus.quote, klines = focus.klines, interval = focus.interval }) {
      focus = { quote, klines, interval };
      if (!feed.running()) return feed.view(query());
      feed.focus(query());
      return feed.load(query());
    },
    onMarket: feed.onView,
    clearMarketCache: feed.clearCache,
    isActive,
    notificationMode: () => (isActive() ? own().notifications : null),
    setHeldCount(count) {
      if (count === heldNotifications) return;
      heldNotifications = count;
      announce();
    },
    requiresAuthNow,
    start() {
      if (isStarted) return;
      isStarted = true;
      applyShortcuts();
      endings.add(settings.onChange(settingsChanged), lock.onChange(announce));
      if (isActive()) feed.start(query());
      log.info('modul Layar Privasi siap', { enabled: own().enabled, active: isActive() });
    },
    stop() {
      isStarted = false;
      endings.endAll();
      key.release();
      feed.stop();
      feed.flush();
    },
  });
}
