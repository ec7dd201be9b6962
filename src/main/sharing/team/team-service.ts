// Team access as the application sees it. For an owner: who may use this computer's services from the dashboard. For a
// member: the channels that other people share.
import { join } from 'node:path';
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import type { InventoryTeam } from '../../../shared/online/inventory';
import { TEAM_LIMITS, teamStatusOff } from '../../../shared/sharing/team-contract';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { TeamService } from './contract';
import { createLiveViewMember } from './owner/live-view-member';
import { createMemberPins } from './owner/member-pins';
import { createNewMemberPin } from './owner/new-member-pin';
import { createTeamOwnerStore } from './owner/owner-store';
import { createRoster } from './owner/roster';
import { createPanelSession } from './panel/panel-session';
import { createSentByPort } from './sent-by/sent-by-port';
import { createSentJournal } from './sent-by/sent-journal';
import type { SharedChannels } from './shared-channels';
import { createStatusNews } from './status-news';
import type { TeamDeps } from './team-deps';
import { type TeamText, teamText } from './team-texts';

const AFTER_LOCK_MS = 250;
const AFTER_GAP_MS = 10;

const wholeSeconds = (atMs: number) => new Date(atMs).toISOString().replace(/\.\d+Z$/, 'Z');

export function createTeamService(deps: TeamDeps): TeamService {
  const { userData, account, hub, lang, now, timers, log } = deps;
  const text: TeamText = (key, params) => teamText(lang(), key, params);
  const ends = createEndings();
  const refreshTimer = createTimerSlot(timers);
  const lockTimer = createTimerSlot(timers);
  const inventory = createEvent<void>((err) => log.warn('pendengar inventory tim melempar error', { err }));
  const gates = createEvent<void>((err) => log.warn('pendengar gerbang tim melempar error', { err }));
  let phase: 'new' | 'running' | 'stopped' = 'new';
  let currentAccount: string | null = null;
  let lastMeAt = Number.NEGATIVE_INFINITY;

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
  const pins = createMemberPins({ store, now, onChange: pinsChanged });
  const roster = createRoster({ store, notify: deps.notify, showWindow: deps.showWindow, text, log });
  const journal = createSentJournal({ folder: userData, secrets: deps.secrets, now, timers, log: log.child('sent') });
  const setMemberPin = createNewMemberPin({
    pins,
    isAvailable: isReady,
    isMember: roster.has,
    ownerPin: deps.ownerPin,
    now,
    log,
  });

  const panelSession = createPanelSession({
    store,
    clearData: () =>
      attemptAsync(
        async () => (await loadChannels()).clearPanelData(),
        (err) => log.warn('data panel tim gagal dihapus', { err }),
      ),
    log,
  });
  /** Null until an account has belonged to a team. */
  let channels: SharedChannels | null = null;
  let loading: Promise<SharedChannels> | undefined;
  const news = createStatusNews({ isOn: () => phase === 'running', timers, log });

  function loadChannels(): Promise<SharedChannels> {
    loading ??= (async () => {
      const [{ createSharedChannels }, panelHost] = await Promise.all([
        import('./shared-channels'),
        deps.loadPanelHost(),
      ]);
      channels = createSharedChannels(deps, {
        panelHost,
        panelSession,
        accountId: () => currentAccount,
        text,
        refreshMe,
        onChange: news.tellSoon,
      });
      applyMemberships();
      return channels;
    })();
    return loading;
  }

  function status() {
    if (phase === 'stopped') return teamStatusOff();
    const isSignedIn = signedInId() !== null;
    const pc = { enabled: store.enabled(), hubSupported: null, serverEnabled: false, members: [], rosterVersion: null };
    if (!isSignedIn) return { available: true, signedIn: false, pc, memberOf: [], panel: null };
    const held = roster.get();
    return {
      available: true,
      signedIn: true,
      pc: {
        ...pc,
        hubSupported: attempt(hub.teamSupported, () => null),
        serverEnabled: held?.enabled === true,
        members: roster.members().map((member) => {
          const { lockedUntil } = pins.snapshot(member.id);
          const pin = pins.pinState(member.id);
          const pinLockedUntil = pin === 'locked' && lockedUntil !== null ? new Date(lockedUntil).toISOString() : null;
          return { ...member, pin, pinLockedUntil };
        }),
        rosterVersion: held?.version ?? null,
      },
      ...(channels?.status() ?? { memberOf: [], panel: null }),
    };
  }

  function inventoryChanged() {
    lockTimer.cancel();
    const expiry = pins.nextExpiry();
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
    if (phase !== 'running' || signedInId() === null || refreshTimer.isSet()) return;
    const waitMs = lastMeAt + TEAM_LIMITS.refreshMinGapMs - now();
    if (waitMs > 0) return refreshTimer.set(waitMs + AFTER_GAP_MS, refreshMe);
    lastMeAt = now();
    void attemptAsync(account.readAgain, (err) => log.debug('data akun untuk tim gagal dibaca', { err }));
  }

  const readMe = () => (currentAccount === null ? null : attempt(account.desktopMe, () => null));

  function applyMemberships() {
    if (phase !== 'running') return;
    const teams = readMe()?.teams ?? [];
    const updateRequired = currentAccount !== null && attempt(account.versionUnsupported, () => false);
    if (channels) channels.setMemberships(teams, { updateRequired });
    else if (teams.length > 0) void attemptAsync(loadChannels, (err) => log.error('channel tim gagal dimuat', { err }));
  }

  function applyAccountData() {
    const me = readMe();
    if (me?.team !== undefined) {
      if (roster.apply(me.team) > 0) inventoryChanged();
      gates.emit();
    }
    applyMemberships();
    news.tellSoon();
  }

  function followAccount() {
    const next = signedInId();
    if (next === currentAccount) return;
    const hadAccount = currentAccount !== null;
    currentAccount = next;
    if (hadAccount) {
      channels?.forgetAccount();
      roster.forget();
    }
    panelSession.handOver(next);
    applyAccountData();
    pinsChanged();
  }

  function checkChangeable() {
    if (phase === 'stopped') throw new CoreError('not_implemented', text('unavailable'));
    if (!store.isReadable()) throw new CoreError('storage_failed', text('storeUnreadable'));
  }

  function inventoryTeam(): InventoryTeam | null {
    if (phase !== 'running' || hub.teamSupported() !== true || signedInId() === null) return null;
    const locks = pins.activeLocks().sort((one, other) => (one.id < other.id ? -1 : 1));
    return {
      enabled: store.enabled(),
      member_pins: store.pinnedIds(),
      member_pin_locks: locks.map(({ id, until }) => ({ id, until: wholeSeconds(until) })),
    };
  }

  return Object.freeze<TeamService>({
    status,
    onChange: news.on,
    async setEnabled(isEnabled) {
      checkChangeable();
      if (store.enabled() !== isEnabled) {
        store.setEnabled(isEnabled);
        log.info(isEnabled ? 'Akses tim di PC ini dinyalakan' : 'Akses tim di PC ini dimatikan');
      }
      pinsChanged();
      news.tellNow();
      return status();
    },
    setMemberPin,
    async clearMemberPin(id) {
      checkChangeable();
      pins.clear(id);
      log.info('PIN Tampilan Langsung anggota dihapus');
      news.tellNow();
      return status();
    },
    async open(request, options) {
      const shared = await loadChannels();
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
    commandGate({ id }) {
      if (phase !== 'running' || !store.enabled()) return 'team_disabled';
      // The hub knows them already, so the roster here is behind.
      if (!roster.has(id)) refreshMe();
      return null;
    },
    sentBy: createSentByPort({
      journal,
      ownerId: signedInId,
      hasMembers: () => store.isReadable() && roster.members().length > 0,
      hasTeam: () => Boolean(roster.get()),
    }),
    liveViewMember: createLiveViewMember({
      store,
      pins,
      roster,
      isAvailable: isReady,
      onChange: gates.on,
      notify: deps.notify,
      showWindow: deps.showWindow,
      text,
    }),

    start() {
      if (phase !== 'new') return;
      phase = 'running';
      ends.add(
        account.onChange(followAccount),
        account.onDesktopMe(() => {
          lastMeAt = Math.max(lastMeAt, now());
          followAccount();
          applyAccountData();
        }),
        hub.onTeamSupportedChange(pinsChanged),
        deps.privacyScreen.onChange(news.tellSoon),
      );
      followAccount();
      log.info('modul Akses Tim siap', { enabled: store.enabled(), problem: store.problem() });
      news.tellNow();
    },
    async stop() {
      if (phase === 'stopped') return;
      phase = 'stopped';
      ends.endAll();
      for (const timer of [refreshTimer, lockTimer]) timer.cancel();
      channels?.stop();
      const save = (step: () => void) =>
        attempt(step, (err) => log.warn('berkas tim gagal disimpan saat berhenti', { err }));
      save(store.flush);
      save(journal.flush);
      news.stop();
      inventory.clear();
      gates.emit(); // live view ends the members' sessions
      gates.clear();
    },
    async clearLocalData() {
      const failures: unknown[] = [];
      const step = (work: () => unknown) =>
        attemptAsync(work, (err) => {
          log.warn('data tim gagal dihapus', { err });
          failures.push(err);
        });
      await step(journal.clear);
      await step(() => {
        if (!store.isReadable()) return;
        for (const id of store.allIds()) pins.clear(id);
        store.setKnownMembers([]);
      });
      channels?.destroyPanel();
      await step(panelSession.clear);
      pinsChanged();
      if (failures.length > 0) throw failures[0];
    },
  });
}
