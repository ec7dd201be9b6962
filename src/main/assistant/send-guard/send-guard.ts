// Guards every automated send, above all to WhatsApp, which restricts numbers that write like machines. This file puts
// the parts together and keeps them fresh; a message's own road begins in preflight.ts.
import { sendGuardFamily } from '../../../shared/assistant/automation-policy';
import type { GuardOptions, SendGuardStatus } from '../../../shared/assistant/send-guard-status';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { errName } from '../../../shared/base/error-name';
import { createEvent, type Listener, type Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { InventoryExtras } from '../../../shared/online/inventory';
import { resolveServiceGuard, resolveWebPermissions } from '../../../shared/services/service-options';
import type { Logger } from '../../base/logging/log';
import { createRecurringTask } from '../../base/timing/recurring-task';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import { sleep } from '../automation/waits';
import { createApprovals } from './approvals';
import { createChatNames } from './chat-names';
import { checkPre, checkStanding, type Send, type StandingFacts } from './checks/pre-checks';
import { type LimitFacts, resolveSendLimits } from './checks/send-limits';
import type { SendGuard } from './contract';
import type { GuardedService } from './guarded-service';
import { type AutomationRunReport, createHealthTracker } from './health-tracker';
import { resolveInstanceStatus, toIsoTime } from './instance-status';
import { latest, noteIncoming } from './ledger/chat-history';
import { chatDigest } from './ledger/digests';
import { activeLockEnd, knownInstances, pruneLedger, purgeInstance } from './ledger/ledger';
import { type LedgerStoreOptions, openLedgerStore } from './ledger/ledger-store';
import { approvalNotice, restrictionNotice, type SendGuardNotice } from './notices';
import { createPauses, type Pauses } from './pauses';
import { createPolicyKeeper, type PolicyKeeperDeps } from './policy-keeper';
import type { ConsentReceipt, GivenConsent } from './post-consent';
import { createPreflight } from './preflight';
import type { RestrictionReason } from './send-ticket';
import { createTickets } from './tickets/tickets';
import { createUserChoices } from './user-choices';

const MAINTENANCE_MS = 10 * 60_000;
const OBSERVE_SAVE_DEBOUNCE_MS = 2_000;
const WAKE_MARGIN_MS = 50;

const isOpenToOthers = (service: GuardedService) =>
  [service.ai, resolveWebPermissions(service)].some(({ read, send }) => read || send);

type SignIns = Parameters<Pauses['followSignIns']>[0];

export type SendGuardDeps = {
  dir: string;
  appVersion: string;
  registry: {
    get(id: string): GuardedService | undefined;
    list(): readonly GuardedService[];
    onChange(listener: () => void): Unsubscribe;
    loadedCleanly(): boolean;
    setLocalFields(id: string, patch: { guard: GuardOptions }): unknown;
  };
  runtime: { all(): SignIns; onChange(listener: Listener<SignIns>): Unsubscribe };
  userLimits: () => LimitFacts['userLimits'];
  hubStatus: PolicyKeeperDeps['hubStatus'];
  /** The user's limits or the hub's status may have changed. */
  onSurroundingsChange: (listener: () => void) => Unsubscribe;
  selectorVersionOf: (serviceType: string) => string | null;
  recordConsent: (consent: GivenConsent) => Promise<ConsentReceipt>;
  recordRestriction: (serviceType: string, reason: RestrictionReason) => void;
  notify: (notice: SendGuardNotice) => void;
  privateNotifications: () => boolean;
  isServiceLocked: (id: string) => boolean;
  /** Multiplies every pause and typing time; 1 except in tests. */
  delayScale: number;
  lang: () => Lang;
  now: () => number;
  timers: Timers;
  log: Logger;
  random?: () => number;
  sleep?: typeof sleep;
  write?: LedgerStoreOptions['write'];
};

export function createSendGuard(deps: SendGuardDeps): SendGuard {
  const { dir, appVersion, registry, runtime, hubStatus, selectorVersionOf, isServiceLocked, delayScale } = deps;
  const { lang, now, timers, log } = deps;
  const findService = (id: string) => registry.get(id);
  const warnOf = (message: string) => (error: unknown) => log.warn(message, { name: errName(error) });

  const changed = createEvent<void>(warnOf('pendengar pagar kirim gagal'));
  const endings = createEndings();
  const health = createHealthTracker();
  const lastCommittedAt = new Map<string, number>();
  let phase: 'new' | 'started' | 'stopped' = 'new';
  let isChangeQueued = false;
  let cancelWake: CancelTimer | null = null;
  let cancelLateSave: CancelTimer | null = null;

  const store = openLedgerStore({
    dir,
    now,
    onError: (error, context) => log.error(context, { name: errName(error) }),
    ...(deps.write && { write: deps.write }),
  });
  const policies = createPolicyKeeper({ store, hubStatus, selectorVersionOf, appVersion, announceChange, now, log });
  const policy = () => policies.current().whatsapp;

  const showNotice = (notice: SendGuardNotice) =>
    attempt(() => deps.notify(notice), warnOf('notifikasi pagar kirim gagal'));
  const isPrivate = (id: string) =>
    attempt(
      () => deps.privateNotifications() || isServiceLocked(id),
      () => true,
    );
  const chatNames = createChatNames();
  const approvals = createApprovals({
    chatNameOf: chatNames.find,
    showNotice: (request) => showNotice(approvalNotice(lang(), request, isPrivate(request.instanceId))),
    announceChange,
    timers,
    now,
    log,
  });
  const pauses = createPauses({
    store,
    findService,
    pauseHours: () => policy().restriction_pause_h,
    onRestricted(service, reason, until) {
      attempt(() => deps.recordRestriction(service.type, reason), warnOf('telemetri pembatasan gagal'));
      showNotice(restrictionNotice(lang(), service, until));
    },
    announceChange,
    lang,
    now,
    log,
  });
  const choices = createUserChoices({
    store,
    findService,
    storeOptions: (id, guard) => registry.setLocalFields(id, { guard }),
    recordConsent: deps.recordConsent,
    isServiceLocked,
    newContactsPerDay: () => policy().new_contacts_per_day,
    announceChange,
    lang,
    now,
    log,
  });
  const tickets = createTickets({
    store,
    checkPre: checkSend,
    checkStanding: (send) => checkStanding(standingOf(send)),
    allowsNewContacts: (id) => resolveServiceGuard(findService(id) ?? {}).newContacts,
    pauses,
    onCommitted: (id) => lastCommittedAt.set(id, now()),
    onChatSeen: chatNames.note,
    announceChange,
    delayScale,
    lang,
    now,
    log,
  });
  const preflight = createPreflight({
    findService,
    checkPre: checkSend,
    askApproval: approvals.ask,
    tickets,
    policy,
    lastSendAt(id) {
      const sends = [...(store.get().sends[id] ?? []), ...tickets.pending().filter((send) => send.instanceId === id)];
      return latest([lastCommittedAt.get(id), ...sends.map(({ at }) => at)]);
    },
    delayScale,
    random: deps.random ?? Math.random,
    sleep: deps.sleep ?? sleep,
    lang,
    now,
    log,
  });

  /** A command's own ticket does not count against it. */
  function limitsOf({ commandId, instanceId, serviceType, origin }: Send) {
    const facts: LimitFacts = {
      ledger: store.get(),
      pending: tickets.pending().filter((send) => send.commandId !== commandId),
      // An id begins with the type of its service.
      familyOf: (id) => sendGuardFamily(findService(id)?.type ?? id.replace(/-[0-9a-f]{6}$/, '')),
      policy: policy(),
      userLimits: deps.userLimits(),
    };
    return resolveSendLimits(facts, instanceId, sendGuardFamily(serviceType), origin);
  }

  function standingOf(send: Send): StandingFacts {
    const kill = policies.matchingKill(send.serviceType, 'send');
    return { ledger: store.get(), send, kill, now: now(), lang: lang() };
  }
  function checkSend(send: Send) {
    return checkPre({ ...standingOf(send), limits: limitsOf(send) });
  }

  function isAllowed(id: string, operation: 'read' | 'events') {
    const service = findService(id);
    return !service || !policies.matchingKill(service.type, operation);
  }

  function statusOf(service: GuardedService) {
    const limits = limitsOf({ commandId: '', instanceId: service.id, serviceType: service.type, origin: 'ai' });
    return resolveInstanceStatus({
      ledger: store.get(),
      service,
      limits,
      kill: policies.anyKill(service.type),
      now: now(),
    });
  }

  function status(): SendGuardStatus {
    const { source, version, receivedAt, whatsapp } = policies.current();
    return {
      available: true,
      policySource: source,
      policyVersion: version,
      policyReceivedAt: toIsoTime(receivedAt),
      ledgerLockedUntil: toIsoTime(activeLockEnd(store.get(), now())),
      instances: registry
        .list()
        .filter(({ type }) => selectorVersionOf(type) !== null)
        .map(statusOf),
      policy: whatsapp,
      pendingApprovals: approvals.pending(),
    };
  }

  function inventoryExtras(id: string): InventoryExtras {
    const service = findService(id);
    const selectors = service && selectorVersionOf(service.type);
    if (!service || !selectors) return {};
    const { family, maturity, kill, consent, approve, newContacts, pausedUntil, pauseReason } = statusOf(service);
    const automation = {
      selectors,
      maturity: maturity ?? 'beta',
      health: kill ? ('disabled' as const) : health.health(id, now()),
    };
    if (family !== 'whatsapp') return { automation };
    const guard = {
      consent: consent.sendRisk,
      approve,
      new_contacts: newContacts,
      paused_until: pausedUntil,
      pause_reason: pauseReason,
    };
    return { automation, guard };
  }

  /** Any number of changes in one turn are one piece of news. */
  function announceChange() {
    if (isChangeQueued) return;
    isChangeQueued = true;
    timers.after(0, () => {
      isChangeQueued = false;
      maintenance.look();
      scheduleWake();
      changed.emit();
    });
  }

  /** Some changes come by time alone: a pause, a lock or a kill rule ends, a failure is long ago. */
  function scheduleWake() {
    cancelWake?.();
    if (phase !== 'started') return;
    const { pauses: running, lockedUntil } = store.get();
    const ends = [
      health.nextExpiry(now()) ?? 0,
      lockedUntil ?? 0,
      ...Object.values(running).map(({ until }) => until),
      ...policies.current().kill.map((rule) => Date.parse(rule.expires_at ?? '')),
    ].filter((end) => end > now());
    if (ends.length > 0) cancelWake = timers.after(Math.min(...ends) - now() + WAKE_MARGIN_MS, maintain);
  }

  function maintain() {
    tickets.expire();
    const isPruned = pruneLedger(store.get(), now());
    if (policies.confirm() || isPruned) store.save();
    announceChange();
  }

  /** While nobody else may use a service, and nothing is remembered of one, there is nothing to keep fresh. */
  const maintenance = createRecurringTask({
    timers,
    periodMs: MAINTENANCE_MS,
    isNeeded: () =>
      phase === 'started' && (knownInstances(store.get()).size > 0 || registry.list().some(isOpenToOthers)),
    run: maintain,
  });

  function purgeRemoved() {
    if (!registry.loadedCleanly()) return; // a damaged list must not erase consents, pauses or counts
    const removed = [...knownInstances(store.get())].filter((id) => !findService(id));
    if (removed.length === 0) return;
    for (const id of removed) {
      purgeInstance(store.get(), id);
      health.forget(id);
      pauses.forget(id);
      lastCommittedAt.delete(id);
    }
    store.save();
    log.info('catatan layanan yang dihapus dibersihkan', { count: removed.length });
  }

  function cancelEvidenceSave() {
    cancelLateSave?.();
    cancelLateSave = null;
  }

  function saveEvidence() {
    cancelEvidenceSave();
    pruneLedger(store.get(), now());
    store.save();
  }

  return Object.freeze({
    preflight,
    awaitsUser: approvals.isWaiting,
    noteAbandoned: approvals.noteAbandoned,
    noteChatName: (id: string, to: string, name: string) => chatNames.note(id, [to, name]),
    execFor: tickets.execFor,
    readsAllowed: (id: string) => isAllowed(id, 'read'),
    eventsAllowed: (id: string) => isAllowed(id, 'events'),
    applyPolicy: policies.apply,
    reportRestriction: pauses.restrict,

    observeIncoming(id: string, chatRef: string, at: number) {
      if (sendGuardFamily(findService(id)?.type ?? '') !== 'whatsapp') return;
      const digest = chatDigest(store.get().key, chatRef);
      if (digest === null) return;
      noteIncoming(store.get(), id, digest, at, now());
      cancelLateSave ??= timers.after(OBSERVE_SAVE_DEBOUNCE_MS, saveEvidence);
    },

    recordAutomation(id: string, report: AutomationRunReport) {
      const before = health.health(id, now());
      health.record(id, report, now());
      if (health.health(id, now()) !== before) announceChange();
      else scheduleWake();
    },

    status,
    inventoryExtras,
    onChange: changed.on,
    onApprovalRequest: approvals.onAsked,
    decide: approvals.decide,
    consent: choices.consent,
    setOptions: choices.setOptions,
    pause: pauses.pause,
    resume: pauses.resume,

    async clearLocalData() {
      approvals.timeOutAll();
      tickets.closeAll();
      cancelEvidenceSave();
      for (const memory of [health, pauses, lastCommittedAt, chatNames]) memory.clear();
      policies.forget();
      try {
        store.erase();
        log.info('data pagar kirim lokal dihapus');
      } finally {
        announceChange();
      }
    },

    start() {
      if (phase !== 'new') return;
      phase = 'started';
      purgeRemoved();
      pauses.followSignIns(runtime.all());
      endings.add(
        registry.onChange(() => {
          purgeRemoved();
          announceChange();
        }),
        runtime.onChange(pauses.followSignIns),
        deps.onSurroundingsChange(announceChange),
        maintenance.stop,
      );
      maintenance.look();
      scheduleWake();
      log.info('pagar kirim dimulai', { policy: policies.current().source, ledger: store.loadProblem() ?? 'ok' });
    },

    async stop() {
      phase = 'stopped';
      endings.endAll();
      cancelWake?.();
      approvals.timeOutAll();
      if (cancelLateSave) saveEvidence();
    },
  });
}
