// Gives the vendor account a place in the application.
import { createAccount } from '../../online/account/account-service';
import { effectiveAccountRequired, resolveAccountUrls } from '../../online/account/account-urls';
import type { AccountService } from '../../online/account/contract';
import { accountUiPart } from '../../online/account/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireAccount(deps: FeatureDeps): Feature<AccountService, 'account'> {
  const { host, environment, overrides, userData, core, features, wipeLocalData, lang, now, timers } = deps;
  const log = deps.log.child('account');
  const urls = resolveAccountUrls(host.app.isPackaged, environment, (message) => log.warn(message));
  if (urls.overridden) log.warn('alamat akun diganti', { api: urls.api, app: urls.app });

  const { account, load, start, stop } = createAccount({
    app: host.app,
    secrets: host.secrets,
    shell: host.shell,
    fetch: (address, options) => host.session('').fetch(address, options),
    urls,
    required: effectiveAccountRequired(urls, overrides.e2e, environment),
    userData,
    settings: core.settings,
    registry: core.registry,
    wipeLocalData,
    hub: () => features.hub,
    owner: () => features.owner,
    updates: () => features.updates,
    lock: () => features.lock,
    lang,
    now,
    random: Math.random,
    timers,
    log,
  });
  return { service: account, ui: accountUiPart(account, core.lockedServices), load, start, stop };
}
