// Where one service stands with the send guard.
import {
  AUTOMATION_MATURITY,
  SEND_GUARD_WINDOWS_MS,
  sendGuardFamily,
} from '../../../shared/assistant/automation-policy';
import type { AutomationKillRule } from '../../../shared/assistant/policy-frame';
import type { SendFigures, SendGuardInstanceStatus } from '../../../shared/assistant/send-guard-status';
import { resolveServiceGuard, resolveWebPermissions } from '../../../shared/services/service-options';
import type { SendLimit } from './checks/send-limits';
import type { GuardedService } from './guarded-service';
import { activePause, findConsent, type SendGuardLedger } from './ledger/ledger';
import { countInWindow } from './ledger/send-windows';

/**
 * The caller gathers these for one moment. The limits carry their own sends, so the usage can
 * include sends that are not in the ledger yet.
 */
export type InstanceFacts = {
  ledger: SendGuardLedger;
  service: GuardedService;
  /** Those of the assistant. */
  limits: readonly SendLimit[];
  kill: AutomationKillRule | undefined;
  now: number;
};

/**
 * Zero is a real time and gives a date in 1970; only a missing time gives null. A number outside
 * the range of Date would throw, which the ledger's time schema rules out for stored times.
 */
export const toIsoTime = (at: number | null | undefined) =>
  typeof at === 'number' ? new Date(at).toISOString() : null;

/**
 * Reads one number from each limit and sorts it by scope and window. A window without a limit
 * stays null, which differs from a use of 0: WhatsApp's total has limits for the minute and the
 * day, so its hour is null. Limits of the scope "web" appear in neither group.
 */
function figuresOf(limits: readonly SendLimit[], read: (limit: SendLimit) => number): SendFigures {
  const ofScope = (scope: SendLimit['scope']) => ({
    minute: null,
    hour: null,
    day: null,
    ...Object.fromEntries(limits.filter((limit) => limit.scope === scope).map((limit) => [limit.window, read(limit)])),
  });
  return { ai: ofScope('ai'), total: ofScope('total') };
}

/**
 * Usage and limits come from the same list, so a window that has a number in one has it in the
 * other. An ended pause reads as no pause even if the ledger still holds it, because activePause
 * compares its end with now.
 */
export function resolveInstanceStatus({ ledger, service, limits, kill, now }: InstanceFacts): SendGuardInstanceStatus {
  const { id, type } = service;
  const family = sendGuardFamily(type);
  const isWhatsApp = family === 'whatsapp';
  const options = resolveServiceGuard(service);
  const pause = activePause(ledger, id, now);
  const sendRisk = findConsent(ledger, id, 'wa_send_risk') !== undefined;
  return {
    instanceId: id,
    serviceType: type,
    family,
    consent: { sendRisk, newContacts: findConsent(ledger, id, 'wa_new_contacts') !== undefined },
    approve: isWhatsApp && options.approve,
    newContacts: isWhatsApp && options.newContacts,
    pausedUntil: toIsoTime(pause?.until),
    pauseReason: pause?.reason ?? null,
    usage: figuresOf(limits, ({ sends, window }) => countInWindow(sends, SEND_GUARD_WINDOWS_MS[window], now)),
    limits: figuresOf(limits, ({ max }) => max),
    kill: kill ? { id: kill.id, scope: kill.scope, reason: kill.reason } : null,
    legacyPermissionWithoutConsent: isWhatsApp && !sendRisk && (service.ai.send || resolveWebPermissions(service).send),
    maturity: AUTOMATION_MATURITY.get(type) ?? 'beta',
  };
}
