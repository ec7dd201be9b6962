// The desktop's side of the vendor account. The folders beside this file do the work; here they meet in one state.
import { createHash } from 'node:crypto';
import type { App, Secrets, Session, Shell } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { AccountState } from '../../../shared/online/account-state';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { HubClient } from '../hub/contract';
import { type OwnerGate, ownerBlocks } from '../owner/contract';
import type { UpdateService } from '../updater/contract';
import type { AccountContext } from './account-context';
import { type AccountTextKey, accountText, ERROR_TEXT } from './account-texts';
import { DEFAULT_ACCOUNT_TIMING as TIMING } from './account-timing';
import type { AccountUrls } from './account-urls';
import { createApiClient } from './api/api-client';
import type { AppFacts } from './api/client-info';
import type { AccountConfigPort, AccountService, DesktopMeInfo } from './contract';
import { createAccountData } from './data/account-data';
import { filterUpdateNotices } from './data/update-notices';
import { createVersions } from './data/versions';
import { createHubPairing } from './hub/hub-pairing';
import { createRevalidation } from './hub/revalidation';
import { createSuspension } from './hub/suspension';
import { createPortal, type PortalDeps } from './portal/portal';
import { createWebControl, type WebControlDeps } from './portal/web-control';
import { createAccountStore } from './session/account-store';
import { createLateKeyring } from './session/late-keyring';
import { createPendingRevoke } from './session/pending-revoke';
import { createSessionKeeper } from './session/session-keeper';
import { desktopMeOf } from './session/session-record';
import { createSignOut } from './session/sign-out';
import { createTokens } from './session/tokens';
import { createSignIn } from './sign-in/sign-in';
import { createToldState } from './told-state';

export type AccountHub = Pick<
  HubClient,
  | 'status'
  | 'onChange'
  | 'pairAccount'
  | 'unpair'
  | 'onRevoked'
  | 'onAccountChanged'
  | 'onAccountInactive'
  | 'onReconnectedAfterGap'
  | 'resumeAfterAccountActive'
  | 'refreshInventory'
>;
export type AccountDeps = {
  app: AppFacts & Pick<App, 'onNetworkReturned'> & { onWindowFocused(listener: () => void): () => void };
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt' | 'tryAgain'>;
  shell: Pick<Shell, 'openPrivately'>;
  fetch: Session['fetch'];
  urls: AccountUrls;
  /** The application may only be used signed in. */
  required: boolean;
  userData: string;
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>;
  registry: WebControlDeps['registry'];
  wipeLocalData: () => Promise<void>;
  /** The last run ended before a wipe by `logout` did, or something was left behind. */
  isWipeUnfinished: () => boolean;
  // These use the account in turn.
  hub: () => AccountHub;
  owner: () => Pick<OwnerGate, 'state' | 'awaitingEvaluation' | 'onChange'>;
  updates: () => Pick<UpdateService, 'status' | 'onChange' | 'requireVersion' | 'noteLatestVersion'>;
  lock: PortalDeps['lock'];
  lang: () => Lang;
  now: () => number;
  random: () => number;
  timers: Timers;
  log: Logger;
};

export function createAccount(deps: AccountDeps) {
  const { app, secrets, shell, fetch, urls, required, settings, registry, hub, owner, updates, lock, now, log } = deps;
  const onListenerError = (err: unknown) => log.warn('pendengar akun gagal', { err });
  const desktopMeFetched = createEvent<DesktopMeInfo>(onListenerError);
  const markersFetched = createEvent<unknown>(onListenerError);
  const ends = createEndings();
  const isLinux = app.platform === 'linux';
  let isStopped = false;

  const text = (key: AccountTextKey) => accountText(deps.lang(), key, { server: new URL(deps.urls.api).host });
  const unlessStopped = (run: () => void) => () => (isStopped ? undefined : run());
  const timers: Timers = {
    monotonicMs: deps.timers.monotonicMs,
    after: (delayMs, run) => deps.timers.after(delayMs, unlessStopped(run)),
    every: (periodMs, run) => deps.timers.every(periodMs, unlessStopped(run)),
  };
  const told = createToldState({
    read() {
      versions.syncRequiredVersion();
      return status();
    },
    describeError: (code) => text(code === 'secure_storage' && isLinux ? 'secureStorageLinux' : ERROR_TEXT[code]),
    log,
  });
  const { publish } = told;
  const context: AccountContext = {
    api: createApiClient({ fetch, apiUrl: urls.api, timers: deps.timers, now }, app.version),
    timers,
    now,
    random: deps.random,
    log,
    text,
    error: { record: told.recordError, clear: told.clearError },
    setOffline: told.setOffline,
    publish,
    isStopped: () => isStopped,
  };
  const openBrowser = (address: string) =>
    shell.openPrivately(address).then(
      () => true,
      (err) => {
        log.warn('browser gagal dibuka', { err });
        return false;
      },
    );

  const store = createAccountStore({ userData: deps.userData, secrets, now, log: log.child('store') });
  const { installId } = store;
  const sessions = createSessionKeeper(context, store);
  const pendingRevoke = createPendingRevoke(context, store);
  const tokens = createTokens(context, {
    sessions,
    installId,
    endedByServer: (reason) => signOut.endedByServer(reason),
  });
  const signIn = createSignIn(context, {
    app,
    appOrigin: urls.app,
    installId,
    openBrowser,
    sessions,
    onSignedIn() {
      beginLogin('login');
      keyring.startLooking();
    },
  });
  const data = createAccountData(context, {
    sessions,
    tokens,
    onApplied() {
      if (sessions.get()?.profile.account.status === 'active') suspension.noteActive();
    },
    onFetched(markers) {
      versions.tellUpdater();
      const me = desktopMe();
      if (me) desktopMeFetched.emit(me);
      pairing.ensurePairing('me');
      markersFetched.emit(markers);
    },
  });
  const versions = createVersions(context, {
    app,
    sessions,
    updates,
    isCurrent: () => data.isFetchedThisRun() && !told.isOffline(),
  });
  const suspension = createSuspension(context, {
    fetchMe: data.fetchMe,
    resumeHub: () => hub().resumeAfterAccountActive(),
  });
  const revalidation = createRevalidation(context, {
    sessions,
    tokens,
    onValid: () => pairing.ensurePairing('hub:revoked'),
    onPostponed: data.scheduleRetry,
  });
  const pairing = createHubPairing(context, {
    hub,
    sessions,
    tokens,
    isHeld: () =>
      signOut.isUnderWay() ||
      revalidation.isBusy() ||
      suspension.isSuspended() ||
      ownerBlocks(owner()) ||
      !store.secureAvailable(),
  });
  const signOut = createSignOut(context, {
    sessions,
    tokens,
    pendingRevoke,
    hub,
    settings,
    cancelSignIn: signIn.cancel,
    wipeLocalData: deps.wipeLocalData,
    wasDeletionHinted: revalidation.wasDeletionHinted,
    onForgotten: forgetLogin,
  });
  const keyring = createLateKeyring(context, {
    secrets,
    store,
    sessions,
    isSigningIn: signIn.isUnderWay,
    onRestored() {
      beginLogin('restored');
      void pendingRevoke.process();
    },
  });
  const portal = createPortal(context, { appOrigin: urls.app, sessions, tokens, settings, lock, openBrowser });
  const webControl = createWebControl(context, { sessions, settings, registry, hub });

  const desktopMe = () => desktopMeOf(sessions.get());

  function status(): AccountState {
    const session = sessions.get();
    const { device } = hub().status();
    const memoryOnly = { code: 'secure_storage', message: text(isLinux ? 'memoryOnlyLinux' : 'memoryOnly') };
    return structuredClone({
      phase: signIn.isUnderWay() ? 'signing_in' : session ? 'signed_in' : 'signed_out',
      required,
      account: session?.profile.account ?? null,
      notices: session ? filterUpdateNotices(session.profile, app.version, updates().status().state) : [],
      login: signIn.shownLogin(),
      error: told.error() ?? (sessions.isMemoryOnly() ? memoryOnly : null),
      offline: told.isOffline(),
      lastSyncedAt: session?.profile.lastSyncedAt ?? null,
      minSupportedVersion: session?.profile.minSupportedVersion ?? null,
      updateRequired: versions.updateRequired(),
      desktopClientId: session?.desktopClientId ?? null,
      hubDeviceId: session && device?.desktopClientId === session.desktopClientId ? device.deviceId : null,
      hubSuspended: suspension.isSuspended(),
      webControl: webControl.state(),
    });
  }

  function forgetLogin() {
    for (const part of [pairing, suspension, revalidation, data]) part.reset();
  }

  function beginLogin(reason: 'login' | 'restored') {
    forgetLogin();
    data.startSchedule();
    void data.fetchMe(reason);
    publish();
  }

  function finishWipe() {
    log.info('penghapusan data lokal yang terputus dilanjutkan');
    signOut.logout({ clearLocalData: true }).catch((err) => log.warn('penghapusan data lokal belum tuntas', { err }));
  }

  const account: AccountService = Object.freeze({
    status,
    signedInAs: () => sessions.get()?.profile.account ?? null,
    isGateUp: () => required && sessions.get() === null,
    onChange: told.onChange,
    onSignedOut: signOut.onSignedOut,
    installId,
    accessToken: tokens.accessToken,
    versionUnsupported: versions.versionUnsupported,
    desktopMe,
    onDesktopMe: desktopMeFetched.on,
    refreshMeSoon: (maxDelayMs: number) => data.softMe('announce', maxDelayMs, TIMING.announceMeMinGapMs),
    async mayAdoptDataOf(dataOwner) {
      const answer = await tokens.withAuth((token) => context.api.dataAdoption(token, dataOwner));
      return answer.ok && answer.data.allowed;
    },
    readAgain: () => data.fetchMe('manual'),
    openPortal: portal.openPortal,
    missingPassword: portal.missingPassword,
    webHandoffTeam: portal.webHandoffTeam,
    setWebControl: webControl.set,

    async loginStart() {
      if (signOut.isUnderWay() && !sessions.get()) await signOut.settled(); // its wipe must not meet the next account's data
      return signIn.start();
    },
    loginCancel() {
      told.clearError('offline', 'server', 'rate_limited', 'unknown');
      signIn.cancel();
      publish();
    },
    logout: signOut.logout,
    async refresh() {
      const wasSignedIn = sessions.get() !== null;
      await keyring.askIfNeeded();
      if (wasSignedIn && (await data.fetchManually())) pairing.ensurePairing('manual');
      publish();
      return status();
    },

    config: Object.freeze<AccountConfigPort>({
      loginKey() {
        const session = sessions.get();
        const login = session && `${session.accountId}\n${session.desktopClientId}`;
        return login && createHash('sha256').update(login).digest('base64url').slice(0, 22);
      },
      hubSuspended: () => suspension.isSuspended() || sessions.get()?.profile.account.status === 'suspended',
      accessToken: (force) => (force ? tokens.refreshStrictly() : tokens.accessToken()),
      onMe: markersFetched.on,
      onChange: told.onChange,
      applyDesktopUpdates: versions.applyDesktopUpdates,
    }),
  });

  return Object.freeze({
    account,
    fetchMe: data.fetchMe,
    /** Once the keyring has answered, and before anything asks whether somebody is signed in. */
    load() {
      installId(); // the local server goes by it when somebody signs up there first
      sessions.loadStored();
      publish();
    },
    start() {
      ends.add(
        settings.onChange(publish),
        updates().onChange(publish),
        hub().onChange(({ connection }) => {
          if (connection === 'unpaired') pairing.ensurePairing('hub:unpaired');
          publish();
        }),
        hub().onRevoked(revalidation.noteRevoked),
        hub().onAccountChanged(data.noteAccountChanged),
        hub().onAccountInactive(() => sessions.get() && suspension.noteInactive()),
        hub().onReconnectedAfterGap(() => data.softMe('reconnect', TIMING.reconnectJitterMs)),
        owner().onChange(() => pairing.ensurePairing('owner')),
        app.onWindowFocused(() => data.noteFocus(suspension.isSuspended())),
        app.onNetworkReturned(() => {
          void pendingRevoke.process();
          if (told.isOffline() || data.hasFailed()) void data.fetchMe('online');
        }),
        timers.after(TIMING.startDelayMs + 500, pendingRevoke.process),
      );
      if (sessions.get()) {
        data.startSchedule();
        ends.add(timers.after(TIMING.startDelayMs, () => data.fetchMe('start')));
      }
      keyring.startLooking();
      if (account.isGateUp() && deps.isWipeUnfinished()) ends.add(timers.after(0, finishWipe));
      log.info('modul akun aktif', { required, isSignedIn: sessions.get() !== null });
      publish();
    },
    async stop() {
      isStopped = true;
      signIn.dispose();
      ends.endAll();
      sessions.persistIfUnsaved();
      await tokens.settled();
    },
  });
}
