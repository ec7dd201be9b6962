// Gives the vendor's remote configuration a place in the application.
import { resolveAccountUrls } from '../../online/account/account-urls';
import { createConfigApi } from '../../online/config/config-api';
import { type ConfigSync, createConfigSync } from '../../online/config/config-sync';
import type { Feature, FeatureDeps } from './feature';

export function wireRemoteConfig({ host, environment, features, now, timers, log }: FeatureDeps): Feature<ConfigSync> {
  const account = features.account.config;
  const sync = createConfigSync({
    api: createConfigApi(
      {
        fetch: (address, options) => host.session('').fetch(address, options),
        apiUrl: resolveAccountUrls(host.app.isPackaged, environment).api,
        timers,
        now,
      },
      account.accessToken,
    ),
    account,
    hub: features.hub,
    apply: {
      desktop_updates: account.applyDesktopUpdates,
      chat_beta: (part) =>
        features.chat.applyConfigChatBeta({ accountsMax: part.accounts_max, quotaOpen: part.quota_open }),
    },
    validateLogins: () => features.chat.validateLogins('config'),
    timers,
    random: Math.random,
    log: log.child('config'),
  });
  return { service: sync, start: sync.start, stop: sync.stop };
}
