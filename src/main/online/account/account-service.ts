// The desktop's side of the vendor account. The folders beside this file do the work; here they meet in one state, and
// a login begins and ends.
import { createHash } from 'node:crypto';
import type { App, Secrets, Session, Shell } from '../../../host/api';
import { attemptAsync } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import { ACCOUNT_DELETED_REASON } from '../../../shared/online/account-contract';
import type { AccountState } from '../../../shared/online/account-state';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { stepAt } from '../../base/timing/retry-steps';
import type { Timers } from '../../base/timing/timers';
import type { HubClient } from '../hub/contract';
import { type OwnerGate, ownerBlocks } from '../owner/contract';
import type { UpdateService } from '../updater/contract';
import type { AccountContext } from './account-context';
import { type AccountErrorCode, type AccountTextKey, accountText, ERROR_TEXT } from './account-texts';
import { DEFAULT_ACCOUNT_TIMING as TIMING } from './account-timing';
import type { AccountUrls } from './account-urls';
import { createApiClient } from './api/api-client';
import { type AppFacts, clientInfo } from './api/client-info';
import type { AccountConfigPort, AccountService, DesktopMeInfo, SignOutReason } from './contract';
import { createAccountData } from './data/account-data';
import { filterUpdateNotices } from './data/update-notices';
import { createVersions } from './data/versions';
import { createHubPairing } from './hub/hub-pairing';
import { createRevalidation } from './hub/revalidation';
import { createSuspension } from './hub/suspension';
import { createPortal, type PortalDeps } from './portal/portal';
import { createWebControl, type WebControlDeps } from './portal/web-control';
import { createAccountStore } from './session/account-store';
import { createPendingRevoke } from './session/pending-revoke';
import { createSessionKeeper } from './session/session-keeper';
import { applyTokens } from './session/session-record';
import { createTokens, describeFailure } from './session/tokens';
import { createDeviceFlow } from './sign-in/device-flow';
import { nextAfterFailure, startFailureCode } from './sign-in/poll-step';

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
  const changed = createEvent<AccountState>(onListenerError);
  const signedOut = createEvent<SignOutReason>(onListenerError);
  const desktopMeFetched = createEvent<DesktopMeInfo>(onListenerError);
  const markersFetched = createEvent<unknown>(onListenerError);
  const ends = createEndings();
  const isLinux = app.platform === 'linux';
  let error: { code: AccountErrorCode; message: string } | null = null;
  let isOffline = false;
  let isStopped = false;
  let lastPublished = '';
  let signingOut: Promise<unknown> | null = null;

  const text = (key: AccountTextKey) => accountText(deps.lang(), key);
  const unlessStopped = (run: () => void) => () => (isStopped ? undefined : run());
  const timers: Timers = {
    monotonicMs: deps.timers.monotonicMs,
    after: (delayMs, run) => deps.timers.after(delayMs, unlessStopped(run)),
    every: (periodMs, run) => deps.timers.every(periodMs, unlessStopped(run)),
  };
  const context: AccountContext = {
    api: createApiClient({ fetch, apiUrl: urls.api, timers: deps.timers, now }, app.version),
    timers,
    now,
    random: deps.random,
    log,
    text,
    error: {
      record(code) {
        error = { code, message: text(code === 'secure_storage' && isLinux ? 'secureStorageLinux' : ERROR_TEXT[code]) };
      },
      clear(...onlyThese) {
        if (error && (onlyThese.length === 0 || onlyThese.includes(error.code))) error = null;
      },
    },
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
    endedByServer,
    setOffline(value) {
      isOffline = value;
    },
  });
  const flow = createDeviceFlow(
    { ...context, log: log.child('device-flow') },
    {
      askForCode: () => context.api.deviceAuthStart(clientInfo(app), installId()),
      redeem: (deviceCode) => context.api.deviceAuthToken(deviceCode, installId()),
      judgeStart: startFailureCode,
      judgePoll: nextAfterFailure,
      appOrigin: urls.app,
      openBrowser,
      onState(next) {
        if (next.name === 'starting') context.error.clear();
        if (next.name === 'failed') context.error.record(next.code);
        isOffline = next.name === 'polling' ? next.offline : next.name === 'failed' && next.code === 'offline';
        publish();
      },
      onSuccess(answer) {
        context.error.clear();
        isOffline = false;
        sessions.set(applyTokens(null, answer, now()));
        log.info('masuk ke akun', { desktopClientId: answer.data.desktop_client_id });
        beginLogin('login');
      },
    },
  );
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
    isCurrent: () => data.isFetchedThisRun() && !isOffline,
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
      signingOut !== null ||
      revalidation.isBusy() ||
      suspension.isSuspended() ||
      ownerBlocks(owner()) ||
      !store.secureAvailable(),
  });
  const portal = createPortal(context, { appOrigin: urls.app, sessions, tokens, settings, lock, openBrowser });
  const webControl = createWebControl(context, { sessions, settings, registry, hub });

  function status(): AccountState {
    const session = sessions.get();
    const signIn = flow.state();
    const { device } = hub().status();
    const memoryOnly = { code: 'secure_storage', message: text(isLinux ? 'memoryOnlyLinux' : 'memoryOnly') };
    return structuredClone({
      phase: flow.active() ? 'signing_in' : session ? 'signed_in' : 'signed_out',
      required,
      account: session?.profile.account ?? null,
      notices: session ? filterUpdateNotices(session.profile, app.version, updates().status().state) : [],
      login: signIn.name === 'polling' ? signIn.login : null,
      error: error ?? (sessions.isMemoryOnly() ? memoryOnly : null),
      offline: isOffline,
      lastSyncedAt: session?.profile.lastSyncedAt ?? null,
      minSupportedVersion: session?.profile.minSupportedVersion ?? null,
      updateRequired: versions.updateRequired(),
      desktopClientId: session?.desktopClientId ?? null,
      hubDeviceId: session && device?.desktopClientId === session.desktopClientId ? device.deviceId : null,
      hubSuspended: suspension.isSuspended(),
      webControl: webControl.state(),
    });
  }

  let isPublishing = false;
  /** A listener may change the state again; all listeners then hear the two states in their order. */
  function publish() {
    if (isPublishing) return;
    isPublishing = true;
    try {
      for (;;) {
        versions.syncRequiredVersion();
        const state = status();
        if (JSON.stringify(state) === lastPublished) return;
        lastPublished = JSON.stringify(state);
        changed.emit(state);
      }
    } catch (err) {
      log.error('keadaan akun gagal disusun', { err });
    } finally {
      isPublishing = false;
    }
  }

  function desktopMe(): DesktopMeInfo | null {
    const session = sessions.get();
    if (!session?.profile.lastSyncedAt) return null;
    const { incomingTransfers, deviceKey, lastSyncedAt: fetchedAt, team, teams } = session.profile;
    const { desktopClientId } = session;
    return structuredClone({ desktopClientId, incomingTransfers, deviceKey, fetchedAt, team, teams });
  }

  function beginLogin(reason: 'login' | 'restored') {
    for (const part of [pairing, suspension, revalidation, data]) part.reset();
    data.startSchedule();
    void data.fetchMe(reason);
    publish();
  }

  /** `mayAsk`: the person is at the screen, so the keyring may ask for its password. */
  async function lookForKeyring(mayAsk: boolean) {
    await secrets.tryAgain({ mayAsk });
    if (isStopped) return;
    sessions.persistIfUnsaved();
    if (sessions.isStorageWaiting() && !flow.active() && store.secureAvailable() && sessions.loadStored()) {
      beginLogin('restored');
      void pendingRevoke.process();
    }
    publish();
  }

  function scheduleStorageRetry(attempt: number) {
    if (!sessions.isStorageWaiting()) return;
    timers.after(stepAt(TIMING.storageRetryMs, attempt), async () => {
      await lookForKeyring(false);
      scheduleStorageRetry(attempt + 1);
    });
  }

  async function endedByServer(reason: unknown) {
    const isDeleted = reason === ACCOUNT_DELETED_REASON || revalidation.wasDeletionHinted();
    log.warn('server mengakhiri login ini; data lokal tetap ada', { isDeleted });
    context.error.record(isDeleted ? 'account_deleted' : 'invalid_grant');
    await signOutLocally('ended');
  }

  async function signOutLocally(reason: SignOutReason) {
    const session = sessions.get();
    if (!session) return;
    sessions.forget();
    for (const part of [pairing, suspension, revalidation, data]) part.reset();
    isOffline = false;
    const step = (work: () => unknown) => attemptAsync(work, (err) => log.warn('satu langkah keluar gagal', { err }));
    void step(() => settings.update({ webControl: { enabled: false } }));
    signedOut.emit(reason);
    publish();
    // A device that was paired by a typed code belongs to no account, and stays.
    await step(() => hub().status().device?.accountId === session.accountId && hub().unpair());
    log.info('keluar dari akun', { reason });
  }

  async function logout({ clearLocalData }: { clearLocalData: boolean }) {
    flow.cancel();
    if (sessions.get()) {
      const result = await tokens.withAuth((token) => context.api.logout(token));
      await tokens.settled(); // else the token to revoke might be used up already
      const session = sessions.get();
      if (session && !result.ok && !(result.kind === 'http' && [400, 401].includes(result.status))) {
        log.warn('login belum dicabut di server; dicoba lagi nanti', describeFailure(result));
        pendingRevoke.keep({ refreshToken: session.refreshToken, expiresAt: session.refreshExpiresAt });
      }
      await signOutLocally('logout');
    }
    if (clearLocalData) await deps.wipeLocalData();
    context.error.clear(); // only now: the gate offers the wipe as long as it shows the error
  }

  const account: AccountService = Object.freeze({
    status,
    signedInAs: () => sessions.get()?.profile.account ?? null,
    isGateUp: () => required && sessions.get() === null,
    onChange: changed.on,
    onSignedOut: signedOut.on,
    installId,
    accessToken: tokens.accessToken,
    versionUnsupported: versions.versionUnsupported,
    desktopMe,
    onDesktopMe: desktopMeFetched.on,
    refreshMeSoon: (maxDelayMs: number) => data.softMe('announce', maxDelayMs, TIMING.announceMeMinGapMs),
    readAgain: () => data.fetchMe('manual'),
    openPortal: portal.openPortal,
    webHandoffTeam: portal.webHandoffTeam,
    setWebControl: webControl.set,

    async loginStart() {
      if (signingOut && !sessions.get()) await signingOut; // its wipe must not meet the next account's data
      if (sessions.get()) throw new CoreError('invalid_argument', text('alreadySignedIn'));
      const outcome = await flow.start();
      if (!outcome.ok) throw new CoreError('invalid_argument', text(ERROR_TEXT[outcome.code ?? 'unknown']));
      return outcome.login;
    },
    loginCancel() {
      context.error.clear('offline', 'server', 'rate_limited', 'unknown');
      flow.cancel();
      publish();
    },
    logout(options: { clearLocalData: boolean }) {
      const done = (signingOut ?? Promise.resolve()).then(() => logout(options));
      const settled = done.catch(() => {});
      signingOut = settled;
      return done.finally(() => {
        if (signingOut === settled) signingOut = null;
        publish();
      });
    },
    async refresh() {
      const wasSignedIn = sessions.get() !== null;
      if (sessions.isStorageWaiting() || sessions.isMemoryOnly()) await lookForKeyring(true);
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
      onChange: changed.on,
      applyDesktopUpdates: versions.applyDesktopUpdates,
    }),
  });

  return Object.freeze({
    account,
    fetchMe: data.fetchMe,
    /** Once the keyring has answered, and before anything asks whether somebody is signed in. */
    load() {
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
          if (isOffline || data.hasFailed()) void data.fetchMe('online');
        }),
        timers.after(TIMING.startDelayMs + 500, pendingRevoke.process),
      );
      if (sessions.get()) {
        data.startSchedule();
        ends.add(timers.after(TIMING.startDelayMs, () => data.fetchMe('start')));
      }
      scheduleStorageRetry(0);
      log.info('modul akun aktif', { required, isSignedIn: sessions.get() !== null });
      publish();
    },
    async stop() {
      isStopped = true;
      flow.dispose();
      ends.endAll();
      sessions.persistIfUnsaved();
      await tokens.settled();
    },
  });
}
