// Tells where each service stands with the send guard: the user, and the hub in the inventory.
import {
  AUTOMATION_MATURITY,
  SEND_GUARD_WINDOWS_MS,
  sendGuardFamily,
} from '../../../shared/assistant/automation-policy';
import type {
  SendFigures,
  SendGuardInstanceStatus,
  SendGuardStatus,
} from '../../../shared/assistant/send-guard-status';
import type { InventoryExtras } from '../../../shared/online/inventory';
import { resolveServiceGuard, resolveWebPermissions } from '../../../shared/services/service-options';
import type { Approvals } from './approvals';
import type { SendLimit } from './checks/send-limits';
import type { GuardedService } from './guarded-service';
import type { HealthTracker } from './health-tracker';
import { activeLockEnd, activePause, findConsent } from './ledger/ledger';
import type { LedgerStore } from './ledger/ledger-store';
import { countInWindow } from './ledger/send-windows';
import type { PolicyKeeper } from './policy-keeper';

export type StatusReportsDeps = {
  registry: { get(id: string): GuardedService | undefined; list(): readonly GuardedService[] };
  /** Null for a type of service that cannot be automated. */
  selectorVersionOf: (serviceType: string) => string | null;
  store: Pick<LedgerStore, 'get'>;
  policies: Pick<PolicyKeeper, 'current' | 'anyKill'>;
  /** Those of the assistant. */
  limitsOf: (service: GuardedService) => readonly SendLimit[];
  health: Pick<HealthTracker, 'health'>;
  approvals: Pick<Approvals, 'pending'>;
  now: () => number;
};

const toIsoTime = (at: number | null | undefined) => (typeof at === 'number' ? new Date(at).toISOString() : null);

function figuresOf(limits: readonly SendLimit[], read: (limit: SendLimit) => number): SendFigures {
  const ofScope = (scope: SendLimit['scope']) => ({
    minute: null,
    hour: null,
    day: null,
    ...Object.fromEntries(limits.filter((limit) => limit.scope === scope).map((limit) => [limit.window, read(limit)])),
  });
  return { ai: ofScope('ai'), total: ofScope('total') };
}

export function createStatusReports(deps: StatusReportsDeps) {
  const { registry, selectorVersionOf, store, policies, limitsOf, health, approvals, now } = deps;

  function statusOf(service: GuardedService): SendGuardInstanceStatus {
    const { id, type } = service;
    const ledger = store.get();
    const family = sendGuardFamily(type);
    const isWhatsApp = family === 'whatsapp';
    const options = resolveServiceGuard(service);
    const pause = activePause(ledger, id, now());
    const sendRisk = findConsent(ledger, id, 'wa_send_risk') !== undefined;
    const limits = limitsOf(service);
    const kill = policies.anyKill(type);
    return {
      instanceId: id,
      serviceType: type,
      family,
      consent: { sendRisk, newContacts: findConsent(ledger, id, 'wa_new_contacts') !== undefined },
      approve: isWhatsApp && options.approve,
      newContacts: isWhatsApp && options.newContacts,
      pausedUntil: toIsoTime(pause?.until),
      pauseReason: pause?.reason ?? null,
      usage: figuresOf(limits, ({ sends, window }) => countInWindow(sends, SEND_GUARD_WINDOWS_MS[window], now())),
      limits: figuresOf(limits, ({ max }) => max),
      kill: kill ? { id: kill.id, scope: kill.scope, reason: kill.reason } : null,
      legacyPermissionWithoutConsent:
        isWhatsApp && !sendRisk && (service.ai.send || resolveWebPermissions(service).send),
      maturity: AUTOMATION_MATURITY.get(type) ?? 'beta',
    };
  }

  return Object.freeze({
    status(): SendGuardStatus {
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
    },

    inventoryExtras(id: string): InventoryExtras {
      const service = registry.get(id);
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
    },
  });
}
