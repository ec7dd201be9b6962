// Team access as the application sees it. For an owner: who may use this computer's services from the dashboard. For a
// member: the channels that other people share.
import { join } from 'node:path';
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import { loadOnce } from '../../../shared/base/load-once';
import type { InventoryTeam } from '../../../shared/online/inventory';
import { TEAM_LIMITS, teamStatusOff } from '../../../shared/sharing/team-contract';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { TeamService } from './contract';
import type { OwnTeam } from './own-team';
import { createTeamOwnerStore } from './owner/owner-store';
import { createPanelSession } from './panel/panel-session';
import type { SharedChannels } from './shared-channels';
import { createStatusNews } from './status-news';
import type { TeamDeps } from './team-deps';
import { type TeamText, teamText } from './team-texts';

/**
 * Joins three parts behind one frozen object: the owner store, made at once over team.json, and
 * the own team and the shared channels, which are imported only when something needs them. Account
 * events pass through followAccount and applyAccountData, which hand the roster to the own team
 * and the memberships to the channels. What changes goes out through three events: the inventory,
 * the gates and the status news. The phase ends at stopped and never goes back, and timers and
 * listeners that still fire after that find it and do nothing.
 */
const AFTER_LOCK_MS = 250;
/**
 * Puts the timer just past the gap, so that refreshMe does not find a rest of the wait and set
 * itself again.
 */
const AFTER_GAP_MS = 10;

export function createTeamService(deps: TeamDeps): TeamService {
  const { userData, account, hub, lang, now, timers, log } = deps;
  const text: TeamText = (key, params) => teamText(lang(), key, params);
  const ends = createEndings();
  const refreshTimer = createTimerSlot(timers);
  const lockTimer = createTimerSlot(timers);
  const inventory = createEvent<void>((err) => log.warn('pendengar inventory tim melempar error', { err }));
  const gates = createEvent<void>((err) => log.warn('pendengar gerbang tim melempar error', { err }));
  let phase: 'new' | 'running' | 'stopped' = 'new';
  // The account that the parts were last told of. It can lag behind signedInId until followAccount
  // compares the two.
  let currentAccount: string | null = null;
  // Makes the first wait in refreshMe negative, so the first request goes out at once.
  let lastMeAt = Number.NEGATIVE_INFINITY;

  // An account service that throws counts as signed out.
  const signedInId = () =>
    attempt(
      () => account.signedInAs()?.id ?? null,
      () => null,
    );
  const isReady = () => phase !== 'stopped' && store.isReadable() && signedInId() !== null;

  const store = createTeamOwnerStore({
    path: join(userData, 'team.json'),
    now,
    onPersistentFailure: deps.onPersistentFailure,
    log: log.child('store'),
  });
  const panelSession = createPanelSession({
    store,
    // The clearing belongs to the channels, so they are loaded for it if need be. A failure is
    // logged and does not reject.
    clearData: () =>
      attemptAsync(
        async () => (await loadChannels()).clearPanelData(),
        (err) => log.warn('data panel tim gagal dihapus', { err }),
      ),
    log,
  });
  /** Both are null as long as no account here had a team, or belonged to one. */
  let ownTeam: OwnTeam | null = null;
  let channels: SharedChannels | null = null;
  const news = createStatusNews({ isOn: () => phase === 'running', timers, log });

  const loadOwnTeam = loadOnce(async () => {
    const { createOwnTeam } = await import('./own-team');
    ownTeam = createOwnTeam(deps, {
      store,
      text,
      accountId: signedInId,
      isAvailable: isReady,
      onPinsChange: pinsChanged,
    });
    // The roster that caused the load has not been handed over yet. ownTeam must be set before
    // this, or applyRoster would take the branch that loads it.
    applyRoster();
    pinsChanged();
    return ownTeam;
  });

  const loadChannels = loadOnce(async () => {
    const [{ createSharedChannels }, panelHost] = await Promise.all([
      import('./shared-channels'),
      deps.loadPanelHost(),
    ]);
    channels = createSharedChannels(deps, {
      panelHost,
      panelSession,
      // The account last followed, not the live one that the own team gets: it changes only in
      // followAccount, just before the channels are told to forget the old one.
      accountId: () => currentAccount,
      text,
      refreshMe,
      onChange: news.tellSoon,
    });
    // Hands over the memberships that came before the channels existed.
    applyMemberships();
    return channels;
  });

  // Works before either part is loaded: the defaults in pc stand until the own team's status is
  // spread over them. Signed out, it still reports the switch, but no members or channels.
  function status() {
    if (phase === 'stopped') return teamStatusOff();
    const isSignedIn = signedInId() !== null;
    const pc = { enabled: store.enabled(), hubSupported: null, serverEnabled: false, members: [], rosterVersion: null };
    if (!isSignedIn) return { available: true, signedIn: false, pc, memberOf: [], panel: null };
    return {
      available: true,
      signedIn: true,
      pc: {
        ...pc,
        hubSupported: attempt(hub.teamSupported, () => null),
        ...ownTeam?.status(),
      },
      ...(channels?.status() ?? { memberOf: [], panel: null }),
    };
  }

  function inventoryChanged() {
    lockTimer.cancel();
    const expiry = ownTeam?.nextLockEnd() ?? null;
    // A lock that ends 60,000 ms from now sets the timer to 60,250 ms, so the lock is over when
    // pinsChanged runs. That leads back here and sets the timer for the next lock, if there is
    // one.
    if (expiry !== null) lockTimer.set(expiry - now() + AFTER_LOCK_MS, pinsChanged);
    inventory.emit();
  }
  /** Live view looks at its members again, and the hub and the window hear of it. */
  function pinsChanged() {
    if (phase !== 'running') return;
    inventoryChanged();
    gates.emit();
    news.tellSoon();
  }

  /** Asks for fresh account data, not more often than every few seconds. */
  function refreshMe() {
    // A set timer already stands for the next request, so further calls fold into it.
    if (phase !== 'running' || signedInId() === null || refreshTimer.isSet()) return;
    const waitMs = lastMeAt + TEAM_LIMITS.refreshMinGapMs - timers.monotonicMs();
    // With 1,200 ms of the gap left, the timer is set to 1,210 ms.
    if (waitMs > 0) return refreshTimer.set(waitMs + AFTER_GAP_MS, refreshMe);
    // Noted before the answer is there, so a failed request uses up the gap too.
    lastMeAt = timers.monotonicMs();
    void attemptAsync(account.readAgain, (err) => log.debug('data akun untuk tim gagal dibaca', { err }));
  }

  const readMe = () => (currentAccount === null ? null : attempt(account.desktopMe, () => null));

  // The team has three states: undefined is not known yet, null is no team, and anything else is a
  // roster. Unknown must not be taken for null, which would empty the list of known members.
  function applyRoster() {
    if (phase !== 'running') return;
    const team = readMe()?.team;
    if (ownTeam) {
      if (team === undefined) return; // not known yet
      if (ownTeam.applyRoster(team) > 0) inventoryChanged();
      gates.emit();
    } else if (team || store.allIds().length > 0) {
      void attemptAsync(loadOwnTeam, (err) => log.error('tim sendiri gagal dimuat', { err }));
    } else if (team === null && store.isReadable()) {
      store.setKnownMembers([]); // whoever joins a later team is new
    }
  }

  function applyMemberships() {
    if (phase !== 'running') return;
    const teams = readMe()?.teams ?? [];
    const updateRequired = currentAccount !== null && attempt(account.versionUnsupported, () => false);
    if (channels) channels.setMemberships(teams, { updateRequired });
    else if (teams.length > 0) void attemptAsync(loadChannels, (err) => log.error('channel tim gagal dimuat', { err }));
  }

  function applyAccountData() {
    applyRoster();
    applyMemberships();
    news.tellSoon();
  }

  // currentAccount has to change first, because readMe and the channels read it. The old account's
  // data is dropped before the new account's is applied.
  function followAccount() {
    const next = signedInId();
    if (next === currentAccount) return;
    const hadAccount = currentAccount !== null;
    currentAccount = next;
    if (hadAccount) {
      channels?.forgetAccount();
      ownTeam?.forgetRoster();
    }
    panelSession.handOver(next);
    applyAccountData();
    pinsChanged();
  }

  function checkChangeable() {
    if (phase === 'stopped') throw new CoreError('not_implemented', text('unavailable'));
    if (!store.isReadable()) throw new CoreError('storage_failed', text('storeUnreadable'));
  }

  // Null unless the hub has clearly said that it supports teams; unknown is not enough. The pins
  // come from the store, so they are there before the own team is loaded.
  function inventoryTeam(): InventoryTeam | null {
    if (phase !== 'running' || hub.teamSupported() !== true || signedInId() === null) return null;
    return {
      enabled: store.enabled(),
      member_pins: store.pinnedIds(),
      member_pin_locks: ownTeam?.pinLocks() ?? [],
    };
  }

  return Object.freeze<TeamService>({
    status,
    onChange: news.on,
    async setEnabled(isEnabled) {
      checkChangeable();
      // Only a real change is written and logged, but listeners are told either way.
      if (store.enabled() !== isEnabled) {
        store.setEnabled(isEnabled);
        log.info(isEnabled ? 'Akses tim di PC ini dinyalakan' : 'Akses tim di PC ini dimatikan');
      }
      pinsChanged();
      news.tellNow();
      return status();
    },
    setMemberPin: async (...pins) => (await loadOwnTeam()).setMemberPin(...pins),
    async clearMemberPin(id) {
      checkChangeable();
      (await loadOwnTeam()).clearMemberPin(id);
      log.info('PIN Tampilan Langsung anggota dihapus');
      news.tellNow();
      return status();
    },
    async open(request, options) {
      const shared = await loadChannels();
      // The service may have stopped while the channels were loading.
      if (phase === 'stopped') throw new CoreError('not_implemented', text('unavailable'));
      await shared.open(request, options);
    },
    closePanel: () => channels?.closePanel(),
    async refresh() {
      refreshMe();
      channels?.reconnectNow();
    },

    inventoryTeam,
    onInventoryChange: inventory.on,
    // Null lets the command through, and a string refuses it. Anybody who is not a known member
    // also causes a request for fresh account data.
    commandGate({ id }) {
      if (phase !== 'running' || !store.enabled()) return 'team_disabled';
      if (ownTeam?.isMember(id)) return null;
      refreshMe();
      // Of somebody unknown the hub has heard first, and the roster here is behind.
      return ownTeam?.hasLeft(id) ? 'team_disabled' : null;
    },
    // A getter, because the own team may load later; a plain property of the frozen object would
    // stay undefined.
    get sentBy() {
      return ownTeam?.sentBy;
    },
    get liveViewMember() {
      return ownTeam?.liveViewMember;
    },
    memberName: (id) => ownTeam?.memberName(id) ?? null,
    onMemberAccessChange: gates.on,

    start() {
      if (phase !== 'new') return;
      phase = 'running';
      ends.add(
        account.onChange(followAccount),
        account.onDesktopMe(() => {
          // Data that arrives unasked counts as a read too and starts the gap anew.
          lastMeAt = timers.monotonicMs();
          followAccount();
          applyAccountData();
        }),
        hub.onTeamSupportedChange(pinsChanged),
        deps.privacyScreen.onChange(news.tellSoon),
      );
      // Picks up an account that was signed in before the listeners were there.
      followAccount();
      log.info('modul Akses Tim siap', { enabled: store.enabled(), problem: store.problem() });
      news.tellNow();
    },
    async stop() {
      if (phase === 'stopped') return;
      // Set before the rest, so that callbacks during the teardown change nothing.
      phase = 'stopped';
      ends.endAll();
      for (const timer of [refreshTimer, lockTimer]) timer.cancel();
      channels?.stop();
      const save = (step: () => void) =>
        attempt(step, (err) => log.warn('berkas tim gagal disimpan saat berhenti', { err }));
      // The two are saved apart, so a failure of the first does not keep the second from being
      // written.
      save(store.flush);
      save(() => ownTeam?.flush());
      news.stop();
      inventory.clear();
      gates.clear(); // live view stops too, and tells its viewers why
    },
    // Each step runs even if an earlier one failed, so as much as possible is deleted. The first
    // failure is thrown at the end, after listeners have heard of the change.
    async clearLocalData() {
      const failures: unknown[] = [];
      const step = (work: () => unknown) =>
        attemptAsync(work, (err) => {
          log.warn('data tim gagal dihapus', { err });
          failures.push(err);
        });
      await step(async () => (await loadOwnTeam()).clearJournal());
      await step(async () => {
        if (!store.isReadable()) return;
        const { clearMemberPin } = await loadOwnTeam();
        for (const id of store.allIds()) clearMemberPin(id);
        store.setKnownMembers([]);
      });
      channels?.destroyPanel();
      await step(panelSession.clear);
      await step(() => {
        store.flush();
        // Flushing without an error is not taken as proof; the data counts as deleted only once
        // the store says it is saved.
        if (!store.isSaved()) throw new Error('team.json belum tertulis');
      });
      pinsChanged();
      if (failures.length > 0) throw failures[0];
    },
  });
}
