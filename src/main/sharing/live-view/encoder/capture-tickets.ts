// The right to capture one service's view, once. There is one ticket at most, for all sessions together.
import { randomBytes } from 'node:crypto';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';

export type CaptureTicket = Readonly<{
  id: string;
  sid: string;
  instanceId: string;
  issuedAt: number;
  expiresAt: number;
}>;
export type CaptureTicketsDeps = { now: () => number; newId?: () => string; ttlMs?: number };
export type CaptureTickets = ReturnType<typeof createCaptureTickets>;

export function createCaptureTickets({
  now,
  newId = () => randomBytes(12).toString('base64url'),
  ttlMs = LIVE_VIEW_LIMITS.captureTicketTtlMs,
}: CaptureTicketsDeps) {
  let current: CaptureTicket | null = null;
  // Both ends count: with a life of 5,000 ms, a ticket issued at 1,000 holds from 1,000 through
  // 6,000. A clock set back to before `issuedAt` makes it invalid too.
  const hasValid = () => current !== null && current.issuedAt <= now() && now() <= current.expiresAt;

  return Object.freeze({
    hasValid,
    issue(sid: string, instanceId: string): CaptureTicket {
      const issuedAt = now();
      // Replaces a ticket that is still unused, even one of another session.
      current = Object.freeze({ id: newId(), sid, instanceId, issuedAt, expiresAt: issuedAt + ttlMs });
      return current;
    },
    /** Without an id: whoever's it is. */
    revoke(sid?: string) {
      // A session that ends late cannot remove the ticket that another session got in the
      // meantime.
      if (sid === undefined || current?.sid === sid) current = null;
    },
    take(): CaptureTicket | null {
      // Validity is read before the ticket is cleared. An expired one is dropped as well, and a
      // second call answers null.
      const ticket = hasValid() ? current : null;
      current = null;
      return ticket;
    },
  });
}
