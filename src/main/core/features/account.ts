// Gives the vendor account a place in the application.
import { publishTestHook } from '../../base/development/test-hook';
import { createAccount } from '../../online/account/account-service';
import { effectiveAccountRequired } from '../../online/account/account-urls';
import type { AccountService } from '../../online/account/contract';
import { createAccountTestHook } from '../../online/account/test-hook';
import { accountUiPart } from '../../online/account/ui-part';
import { isLeaversWipeUnfinished } from '../quit/wipe-local-data';
import type { Feature, FeatureDeps } from './feature';

/**
 * Makes the account service and brings it together with the page's requests. The getters for hub,
 * owner, updates and lock matter: reading one of them here would make that feature at once, and if
 * it read the account while being made, the feature set would throw its error about features that
 * need each other.
 */
export function wireAccount(deps: FeatureDeps): Feature<AccountService, 'account'> {
  const {
    host,
    servers: urls,
    environment,
    overrides,
    userData,
    core,
    features,
    finishFirst,
    wipeLocalData,
    lang,
    now,
    timers,
  } = deps;
  const log = deps.log.child('account');
  if (urls.overridden) log.warn('alamat akun diganti', { api: urls.api, app: urls.app });

  const test = overrides.e2e ? createAccountTestHook({ app: host.app, shell: host.shell, urls, log }) : null;
  // With the e2e override, the test hook's app and shell stand in for the real ones. Secrets and
  // the network session still come from `host`.
  const { app, shell } = test?.desktop ?? host;

  const { account, fetchMe, load, start, stop } = createAccount({
    app,
    secrets: host.secrets,
    shell,
    // The session is looked up at each request, since the browser is not running yet when features
    // are wired.
    fetch: (address, options) => host.session('').fetch(address, options),
    urls,
    required: effectiveAccountRequired(urls, overrides.e2e, environment),
    userData,
    settings: core.settings,
    registry: core.registry,
    wipeLocalData: () => wipeLocalData('leaver'),
    isWipeUnfinished: () => isLeaversWipeUnfinished(userData),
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
  if (test) {
    publishTestHook('__hvAccountTest', test.hookFor({ account, fetchMe }));
    log.warn('hook uji akun aktif (HV_E2E=1)');
  }
  // A slow server may take its time, and whoever quits meanwhile would still be signed in at the next start.
  const logout: AccountService['logout'] = (options) => finishFirst(async () => account.logout(options));
  // The wrapped `logout` must come after the spread to replace the one in `account`. Only the page
  // gets it; features that read `features.account` get the unwrapped service.
  return { service: account, ui: accountUiPart({ ...account, logout }, core.lockedServices), load, start, stop };
}
