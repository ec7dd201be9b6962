// Gives the vendor's remote configuration a place in the application.
import { publishTestHook } from '../../base/development/test-hook';
import { createConfigApi } from '../../online/config/config-api';
import { type ConfigSync, createConfigSync } from '../../online/config/config-sync';
import type { Feature, FeatureDeps } from './feature';

export function wireRemoteConfig(deps: FeatureDeps): Feature<ConfigSync> {
  const { host, overrides, features, now, timers } = deps;
  const log = deps.log.child('config');
  const account = features.account.config;
  const sync = createConfigSync({
    api: createConfigApi(
      {
        fetch: (address, options) => host.session('').fetch(address, options),
        apiUrl: deps.servers.api,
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
    now,
    random: Math.random,
    log,
  });
  if (overrides.e2e) {
    publishTestHook('__hvConfigTest', { stats: sync.stats });
    log.warn('hook uji ConfigSync aktif (HV_E2E=1)');
  }
  return { service: sync, start: sync.start, stop: sync.stop };
}
