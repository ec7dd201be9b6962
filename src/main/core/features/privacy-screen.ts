// Gives the privacy screen a place in the application.
import { join } from 'node:path';
import { createEndings } from '../../../shared/base/endings';
import type { PrivacyScreen } from '../../privacy/privacy-screen/contract';
import { fetchMarket, type MarketAccess } from '../../privacy/privacy-screen/market/fetch-market';
import { createMarketCache } from '../../privacy/privacy-screen/market/market-cache';
import { createMarketFeed } from '../../privacy/privacy-screen/market/market-feed';
import { keepDesktopNeutral } from '../../privacy/privacy-screen/neutral-desktop';
import { createPrivacyKey } from '../../privacy/privacy-screen/privacy-key';
import { createPrivacyScreen } from '../../privacy/privacy-screen/privacy-screen';
import { privacyScreenUiPart } from '../../privacy/privacy-screen/ui-part';
import type { Feature, FeatureDeps } from './feature';

/** Under test, prices can be had without an account. */
function readTestToken({ overrides, environment, log }: FeatureDeps): string | null {
  const token = environment['HV_TEST_MARKET_TOKEN']?.trim() ?? '';
  if (!overrides.e2e || !/^[\w.~-]{8,200}$/.test(token)) return null;
  log.warn('UJI: token data pasar pengganti aktif (HV_TEST_MARKET_TOKEN)');
  return token;
}

export function wirePrivacyScreen(deps: FeatureDeps): Feature<PrivacyScreen, 'privacyScreen'> {
  const { host, userData, core, desktop, features, mainWindow, showWindow, lang, now, timers } = deps;
  const { settings } = core;
  const { notify } = core.notices;
  const { lock } = features;
  const log = deps.log.child('privacy-screen');
  const endings = createEndings();

  const testToken = readTestToken(deps);
  const access: MarketAccess = {
    fetch: (address, options) => host.session('').fetch(address, options),
    apiUrl: deps.servers.api,
    token: async () => (await features.account.accessToken()) ?? testToken,
    timers,
    now,
  };
  const feed = createMarketFeed({
    openCache: () => createMarketCache({ path: join(userData, 'privacy-screen', 'market-cache.json'), timers, log }),
    fetch: (query, signal) => fetchMarket(access, query, signal),
    now,
    timers,
    log,
  });
  const key = createPrivacyKey({
    platform: host.app.platform,
    keyboard: desktop.keyboard,
    globalShortcuts: host.globalShortcuts,
    isForRecorder: () => desktop.shortcutRecording.take({ kind: 'privacy-screen' }),
    notifyUser: (message) => notify({ kind: 'info', message }),
    lang,
    log,
  });
  const screen = createPrivacyScreen({ settings, lock, key, feed, lang, now, timers, log });

  return {
    service: screen,
    ui: privacyScreenUiPart(screen, now),
    start() {
      const { notifications, tray, badge } = desktop;
      const window = () => mainWindow()?.window() ?? null;
      screen.start();
      endings.add(
        keepDesktopNeutral({
          screen,
          settings,
          lock,
          notifications,
          tray,
          badge,
          window,
          showWindow,
          notify,
          lang,
          log,
        }),
      );
    },
    stop() {
      screen.stop();
      // The services live on for some seconds, and what they announce meanwhile must not show.
      if (!screen.isActive()) endings.endAll();
    },
    clearLocalData: screen.clearMarketCache,
  };
}
