// Guards every automated send, above all to WhatsApp, which restricts numbers that write like machines. This file puts
// the parts together; a message's own road begins in preflight.ts.
import { sendGuardFamily } from '../../../shared/assistant/automation-policy';
import type { GuardOptions } from '../../../shared/assistant/send-guard-status';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { errName } from '../../../shared/base/error-name';
import { createEvent, type Listener, type Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import { resolveServiceGuard } from '../../../shared/services/service-options';
import type { Logger } from '../../base/logging/log';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';
import { sleep } from '../automation/waits';
import { createApprovals } from './approvals';
import { createChatNames } from './chat-names';
import { checkPre, checkStanding, type Send, type StandingFacts } from './checks/pre-checks';
import { type LimitFacts, resolveSendLimits } from './checks/send-limits';
import type { SendGuard } from './contract';
import type { GuardedService } from './guarded-service';
import { type AutomationRunReport, createHealthTracker } from './health-tracker';
import { latest, noteIncoming } from './ledger/chat-history';
import { chatDigest } from './ledger/digests';
import { pruneLedger } from './ledger/ledger';
import { type LedgerStoreOptions, openLedgerStore } from './ledger/ledger-store';
import { approvalNotice, approvalTag, restrictionNotice, type SendGuardNotice } from './notices';
import { createPauses, type Pauses } from './pauses';
import { createPolicyKeeper, type PolicyKeeperDeps } from './policy-keeper';
import type { ConsentReceipt, GivenConsent } from './post-consent';
import { createPreflight } from './preflight';
import type { RestrictionReason } from './send-ticket';
import { createStatusReports } from './status-reports';
import { createTickets } from './tickets/tickets';
import { createUpkeep } from './upkeep';
import { createUserChoices } from './user-choices';

const OBSERVE_SAVE_DEBOUNCE_MS = 2_000;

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
  withdrawNotice: (tag: string) => void;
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
  const news = createTimerSlot(timers);
  const evidenceSave = createTimerSlot(timers);
  let hasStarted = false;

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
    withdrawNotice: (requestId) =>
      attempt(() => deps.withdrawNotice(approvalTag(requestId)), warnOf('notifikasi persetujuan gagal ditutup')),
    announceChange,
    timers,
    now,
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

  const upkeep = createUpkeep({
    store,
    registry,
    policies,
    health,
    expireTickets: tickets.expire,
    forgetService(id) {
      health.forget(id);
      pauses.forget(id);
      lastCommittedAt.delete(id);
    },
    announceChange,
    now,
    timers,
    log,
  });
  changed.on(upkeep.look);
  const reports = createStatusReports({
    registry,
    selectorVersionOf,
    store,
    policies,
    limitsOf: ({ id, type }) => limitsOf({ commandId: '', instanceId: id, serviceType: type, origin: 'ai' }),
    health,
    approvals,
    now,
  });

  /** Any number of changes in one turn are one piece of news. */
  function announceChange() {
    if (!news.isSet()) news.set(0, changed.emit);
  }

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

  function saveEvidence() {
    evidenceSave.cancel();
    pruneLedger(store.get(), now());
    store.save();
  }

  return Object.freeze({
    preflight,
    awaitsUser: approvals.isWaiting,
    noteAbandoned: approvals.noteAbandoned,
    noteChatName: (id: string, to: string, name: string) => chatNames.note(id, [to, name]),
    readsAllowed: (id: string) => isAllowed(id, 'read'),
    eventsAllowed: (id: string) => isAllowed(id, 'events'),
    applyPolicy: policies.apply,
    reportRestriction: pauses.restrict,

    observeIncoming(id: string, chatRef: string, at: number) {
      if (sendGuardFamily(findService(id)?.type ?? '') !== 'whatsapp') return;
      const digest = chatDigest(store.get().key, chatRef);
      if (digest === null) return;
      noteIncoming(store.get(), id, digest, at, now());
      if (!evidenceSave.isSet()) evidenceSave.set(OBSERVE_SAVE_DEBOUNCE_MS, saveEvidence);
    },

    recordAutomation(id: string, report: AutomationRunReport) {
      const before = health.health(id, now());
      health.record(id, report, now());
      if (health.health(id, now()) !== before) announceChange();
      else upkeep.look();
    },

    status: reports.status,
    inventoryExtras: reports.inventoryExtras,
    onChange: changed.on,
    decide: approvals.decide,
    consent: choices.consent,
    setOptions: choices.setOptions,
    pause: pauses.pause,
    resume: pauses.resume,

    async clearLocalData() {
      approvals.timeOutAll();
      tickets.closeAll();
      evidenceSave.cancel();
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
      if (hasStarted) return;
      hasStarted = true;
      pauses.followSignIns(runtime.all());
      endings.add(
        registry.onChange(() => {
          upkeep.purgeRemoved();
          announceChange();
        }),
        runtime.onChange(pauses.followSignIns),
        deps.onSurroundingsChange(announceChange),
        upkeep.stop,
      );
      upkeep.start();
      log.info('pagar kirim dimulai', { policy: policies.current().source, ledger: store.loadProblem() ?? 'ok' });
    },

    async stop() {
      endings.endAll();
      approvals.timeOutAll();
      if (evidenceSave.isSet()) saveEvidence();
    },
  });
}
