// Which limits hold for a send, and which earlier sends count against each.
import {
  OTHER_FAMILY_HUB_LIMITS,
  type SEND_GUARD_WINDOWS_MS,
  type SendGuardFamily,
  type WhatsAppPolicy,
} from '../../../../shared/assistant/automation-policy';
import { effectiveAiLimits } from '../../../../shared/assistant/policy-frame';
import type { SendGuardLedger } from '../ledger/ledger';
import type { SendOrigin } from '../send-ticket';

type CountedSend = { readonly at: number; readonly origin: SendOrigin };

/**
 * One ceiling: at most max of these sends within the window. The sends are already filtered for
 * the scope, so whoever counts them looks only at their times.
 */
export type SendLimit = {
  readonly scope: SendOrigin | 'total';
  readonly window: keyof typeof SEND_GUARD_WINDOWS_MS;
  readonly max: number;
  readonly sends: readonly CountedSend[];
};

export type LimitFacts = {
  ledger: SendGuardLedger;
  /** They have a ticket, and are not in the ledger yet. */
  pending: ReadonlyArray<CountedSend & { readonly instanceId: string }>;
  familyOf: (id: string) => SendGuardFamily;
  policy: WhatsAppPolicy;
  userLimits: { readonly sendPerMinute: number; readonly sendPerHour: number };
};

/**
 * Makes one limit for each window, in the order in which the maxima are written: { minute: 5, day:
 * 50 } gives the minute limit first. All of them share one array of sends.
 */
const limitsOn = (
  scope: SendLimit['scope'],
  sends: readonly CountedSend[],
  maxima: Partial<Record<SendLimit['window'], number>>,
) => Object.entries(maxima).map(([window, max]) => ({ scope, window, max, sends }) as SendLimit);

/** In the order in which they are checked. */
export function resolveSendLimits(facts: LimitFacts, id: string, family: SendGuardFamily, origin: SendOrigin) {
  const { ledger, pending, familyOf, policy, userLimits } = facts;
  // Pending sends count like recorded ones. Without them, two sends in quick succession could both
  // take the last free place.
  const sendsOf = (of: string) => [...(ledger.sends[of] ?? []), ...pending.filter((send) => send.instanceId === of)];
  const ofOrigin = (sends: readonly CountedSend[]) => sends.filter((send) => send.origin === origin);
  const own = sendsOf(id);

  // A send from the web meets only the total limits here; one from the assistant must pass its own
  // limits first.
  if (family === 'whatsapp') {
    return [
      ...(origin === 'ai' ? limitsOn('ai', ofOrigin(own), effectiveAiLimits(policy, userLimits)) : []),
      ...limitsOn('total', own, { minute: policy.total_per_minute, day: policy.total_per_day }),
    ];
  }

  // The user's limits hold for all other services together.
  const senders = new Set([...Object.keys(ledger.sends), ...pending.map((send) => send.instanceId)]);
  // The set holds each sender once, even if it has both recorded and pending sends. A service with
  // 3 recorded and 1 pending send adds 4 here; listed twice, it would add 8.
  const ofFamily = [...senders].filter((sender) => familyOf(sender) === 'other').flatMap(sendsOf);
  return [
    ...limitsOn(origin, ofOrigin(ofFamily), { minute: userLimits.sendPerMinute, hour: userLimits.sendPerHour }),
    ...limitsOn('total', own, { minute: OTHER_FAMILY_HUB_LIMITS.perMinute, hour: OTHER_FAMILY_HUB_LIMITS.perHour }),
  ];
}
