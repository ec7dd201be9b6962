// Keeps the vendor's remote configuration current while somebody is signed in. The hub and the account only say that
// something may have changed; login-sync.ts finds out.
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import type { HubStatus } from '../../../shared/online/hub-status';
import { type ConfigTopic, parseConfigMarkers } from '../../../shared/online/remote-config';
import { createQuietLog } from '../../base/limits/quiet-log';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { AccountConfigPort } from '../account/contract';
import type { HubClient } from '../hub/contract';
import type { ConfigApi } from './config-api';
import type { ConfigMode, HubFacts } from './config-mode';
import { createLoginSync, type LoginSync, type LoginSyncDeps } from './login-sync';

/**
 * The login's own parts are built from these, so one set serves all logins between start and stop.
 */
export type ConfigSyncDeps = Pick<LoginSyncDeps, 'apply' | 'validateLogins'> & {
  api: ConfigApi;
  account: Pick<AccountConfigPort, 'loginKey' | 'hubSuspended' | 'onChange' | 'onMe'>;
  hub: Pick<HubClient, 'status' | 'onChange' | 'onConfigChanged' | 'onConfigHello' | 'attachConfigReport'>;
  timers: Timers;
  /** The time of day. */
  now: () => number;
  random: () => number;
  log: Logger;
};
export type ConfigSync = ReturnType<typeof createConfigSync>;

export function createConfigSync(deps: ConfigSyncDeps) {
  const { api, account, hub, apply, validateLogins, timers, now, random, log } = deps;
  const quietLog = createQuietLog(log, timers.monotonicMs);
  const appliedChanged = createEvent<void>((err) => log.warn('pendengar versi terapan melempar error', { err }));
  const ends = createEndings();
  // Kept outside the login, because the connection can outlive it. A new login reads the current
  // facts through a getter.
  let hubFacts: HubFacts = { isConnected: false, isLive: false, downSince: null };
  let login: { key: string; sync: LoginSync; end: AbortController } | null = null;
  // The JSON of an empty report, so nothing is announced until a version has been applied.
  let lastReport = '{}';
  let reportChanges = 0;

  const applied = () => login?.sync.applied() ?? {};
  const mode = (): ConfigMode => login?.sync.mode() ?? 'off';
  const covers = (topic: ConfigTopic) => login?.sync.covers(topic) ?? false;

  // Runs after document reads and after a change of login, and many of these alter nothing.
  // Comparing the JSON keeps such calls from reaching the hub. After a sign-out applied() is empty
  // again, which differs from a filled report and is therefore announced.
  function noteApplied() {
    const report = JSON.stringify(applied());
    if (report === lastReport) return;
    lastReport = report;
    reportChanges++;
    appliedChanged.emit();
  }

  // Each login gets its own abort signal, so answers still under way for the previous one are
  // dropped and its timers cancelled.
  function beginLogin(key: string) {
    const end = new AbortController();
    const sync = createLoginSync(
      { api, ended: end.signal, timers, now, random, log, quietLog },
      { hub: () => hubFacts, isSuspended: account.hubSuspended, apply, validateLogins, onDocumentRead: noteApplied },
    );
    return { key, sync, end };
  }

  // An unchanged key keeps the running sync and its counts. Otherwise the old login is aborted
  // before the new one is made, and noteApplied comes after the exchange because it reads the
  // current login.
  function setLogin(key: string | null) {
    if (key !== (login?.key ?? null)) {
      login?.end.abort();
      login = key === null ? null : beginLogin(key);
      log.info(login ? 'ConfigSync mulai untuk login utama' : 'ConfigSync diam (belum masuk)');
      noteApplied();
    }
    // Also needed for the same key: the account may have been suspended or restored, which changes
    // the polling mode.
    login?.sync.arm();
  }

  // A paused hub counts as connected. While it is down, the first moment is kept: if the status
  // changes at 0 s and again at 10 s without a connection, downSince stays 0 and the 30 s run from
  // there. Going down also clears isLive, which only a new hello can set again.
  function noteHubStatus({ connection }: HubStatus) {
    hubFacts =
      connection === 'connected' || connection === 'paused'
        ? { ...hubFacts, isConnected: true, downSince: null }
        : { isConnected: false, isLive: false, downSince: hubFacts.downSince ?? timers.monotonicMs() };
    login?.sync.arm();
  }

  return Object.freeze({
    mode,
    /** Changes of the topic arrive by themselves, so nobody has to ask when the window gets the focus. */
    covers,
    /** For diagnosis. What belongs to a login is counted anew for each, and is absent while nobody is signed in. */
    stats: () => ({
      ...login?.sync.stats(),
      mode: mode(),
      signedIn: login !== null,
      hubConnected: hubFacts.isConnected,
      hubLive: hubFacts.isLive,
      covers: { chat_beta: covers('chat_beta'), desktop_updates: covers('desktop_updates') },
      appliedReport: applied(),
      reportChanges,
    }),
    start() {
      ends.add(
        hub.onChange(noteHubStatus),
        hub.onConfigHello(({ live, config }) => {
          // Set before signal and arm, because the mode is worked out from these facts.
          hubFacts = { isConnected: true, isLive: live, downSince: null };
          // For a topic named in both, the account's version replaces the global one.
          if (config) login?.sync.signal({ ...config.global, ...config.account }, { isTrusted: false, via: 'hello' });
          login?.sync.arm();
        }),
        hub.onConfigChanged(({ scope, topics, spreadMs }) => {
          const claimant = { isTrusted: false, via: `frame:${scope}` };
          // Global news reaches many desktops, so the hub says over how long to spread the reads.
          // For other scopes undefined selects the default of signal, 150 ms.
          login?.sync.signal(topics, claimant, scope === 'global' ? spreadMs : undefined);
        }),
        hub.attachConfigReport({ applied, onAppliedChange: appliedChanged.on }),
        account.onChange(() => setLogin(account.loginKey())),
        account.onMe((raw) => {
          // Account data without markers at all is passed over silently; markers that are there
          // but do not parse are logged.
          const markers = parseConfigMarkers(raw);
          if (markers) login?.sync.takeAccountMarkers(markers);
          else if (raw !== undefined) quietLog.warn('me', 'config_versions /me tidak sah; diabaikan');
        }),
      );
      // The hub's facts must be in place before setLogin, which arms the poller from them.
      noteHubStatus(hub.status());
      setLogin(account.loginKey());
    },
    // The subscriptions end first, so that an account event cannot begin a login again after
    // setLogin(null).
    stop() {
      ends.endAll();
      setLogin(null);
    },
  });
}
