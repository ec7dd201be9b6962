// What follows the end of a team's live stream.
import { STREAM_BLOCK, type TeamStreamBlock, teamStreamBackoff } from '../../../../shared/sharing/team-contract';
import type { TeamStreamOutcome } from './team-stream';

/** `rapid`: it came too soon after the last one. */
export type TeamStreamEnd = TeamStreamOutcome & { rapid?: boolean };
export type TeamBlock = TeamStreamBlock | 'update_required' | 'error';
export type TeamStreamDecision =
  | { action: 'reconnect'; delay_ms: number }
  | { action: 'refresh_token' }
  /** Waits for fresh account data. */
  | { action: 'wait_me'; block: TeamBlock | null };

const RETRY_MAX_MS = 60_000;
const SPREAD_MS = 2_000;
const RETRY_AFTER_MAX_S = 900;
const CALM_BYES = ['draining', 'rotate'];

export function teamStreamNext(outcome: TeamStreamEnd, attempt: number, random: number): TeamStreamDecision {
  // Keeps the chance between 0 and 1, so no delay below becomes negative or NaN.
  const chance = Number.isFinite(random) ? Math.min(1, Math.max(0, random)) : 0;
  const after = (delayMs: number) => ({ action: 'reconnect', delay_ms: Math.round(delayMs) }) as const;
  const waitFor = (block: TeamBlock | null) => ({ action: 'wait_me', block }) as const;

  switch (outcome.kind) {
    case 'bye': {
      const { reason, retry_in_ms: retryMs, rapid } = outcome;
      if (reason === 'access_revoked') return waitFor(null);
      // Comes before the server's own time: a `retry_in_ms` of 0 could otherwise reconnect in a
      // tight loop.
      if (rapid) return after(teamStreamBackoff(attempt, chance));
      // The schema lets any value through, so a string, a fraction or a negative number is sorted
      // out here and falls to the rule below.
      if (Number.isInteger(retryMs) && (retryMs as number) >= 0) {
        return after(Math.min(retryMs as number, RETRY_MAX_MS));
      }
      // A calm bye spreads the return over up to two seconds; any other reason returns at once.
      return after(CALM_BYES.includes(reason) ? chance * SPREAD_MS : 0);
    }
    case 'http': {
      const { status, code, retry_after_s: retryAfterS } = outcome;
      if (status === 401) return { action: 'refresh_token' };
      if (status === 429 || status >= 500) {
        if (retryAfterS === null) return after(teamStreamBackoff(attempt, chance));
        const waitMs = Math.min(Math.max(0, retryAfterS), RETRY_AFTER_MAX_S) * 1_000;
        // At least a second, and up to twice the time asked for: 900 s with a chance of 1 gives
        // 1,800,000 ms.
        return after(Math.max(1_000, waitMs) * (1 + chance));
      }
      if (status !== 403) return waitFor('error');
      // Somebody who is no member waits without a block, while an unknown or absent code blocks as
      // `error`.
      return waitFor(code === 'team_not_member' ? null : (STREAM_BLOCK.get(code ?? '') ?? 'error'));
    }
    case 'ended':
      return after(1_000 * (1 + chance));
    default:
      return after(teamStreamBackoff(attempt, chance));
  }
}
