// How long a WhatsApp send waits after the one before, so that the two do not come at a machine's pace.
import type { WhatsAppPolicy } from '../../../../shared/assistant/automation-policy';
import { clampAt } from '../ledger/send-windows';

export type DelayFacts = {
  lastSendAt: number | null;
  policy: WhatsAppPolicy;
  /** From 0 to 1. */
  draw: number;
  scale: number;
  now: number;
};

export function resolveHumanDelayMs({ lastSendAt, policy, draw, scale, now }: DelayFacts): number {
  if (lastSendAt === null) return 0;
  const pauseS = policy.delay_min_s + (policy.delay_max_s - policy.delay_min_s) * draw;
  return Math.max(0, clampAt(lastSendAt, now) + pauseS * 1_000 * scale - now);
}
