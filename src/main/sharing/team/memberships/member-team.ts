// One team that this account belongs to, with its live stream: when it connects, what it shows, and what blocks it.
import { attemptAsync } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import {
  TEAM_LIMITS,
  type TeamMemberRole,
  type TeamMemberStatus,
  teamStreamBackoff,
} from '../../../../shared/sharing/team-contract';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { Profile } from '../../../online/account/session/session-record';
import { type TeamChannelItem, teamSidebarSnapshot } from './sidebar-items';
import { type TeamBlock, teamStreamNext } from './stream-decision';
import type { TeamNoticeEvent } from './stream-events';
import type { TeamStream, TeamStreamEvents, TeamStreamOutcome } from './team-stream';

/**
 * Keeps the stream of one team going by moving a single link between idle, connection, pause,
 * turned away and blocked, while news holds what the stream last told. Each move goes through
 * become, and work still under way compares its own link with the current one to learn whether it
 * still counts. Account data comes in through apply, which starts, blocks or resumes the link. The
 * end of a stream goes through handleEnd, which chooses between another try, a new token and a
 * revocation.
 */
export type TeamMembership = NonNullable<Profile['teams']>[number];
export type RevocationCause = 'removed' | 'revoked' | 'not_member' | 'blocked' | 'gone';
export type MemberTeamView = {
  teamId: string;
  name: string;
  ownerName: string | null;
  role: TeamMemberRole;
  memberStatus: TeamMemberStatus;
  stream: 'connecting' | 'live' | 'reconnecting' | 'blocked';
  blocked: TeamBlock | null;
  items: readonly TeamChannelItem[];
  unreadTotal: number;
};
export type MemberTeamDeps = {
  open: (teamId: string, token: string, events: TeamStreamEvents) => TeamStream;
  token: () => Promise<string | null>;
  refreshToken: () => Promise<unknown>;
  /** Asks for fresh account data. */
  refreshMe: () => void;
  onChange: () => void;
  /** Access to a team has ended. */
  onRevoked: (teamId: string, name: string, cause: RevocationCause) => void;
  now: () => number;
  random: () => number;
  timers: Timers;
  log: Logger;
};
export type MemberTeam = ReturnType<typeof createMemberTeam>;

const TEAM_RAPID_MS = 5_000;
const TEAM_WAIT_ME_FALLBACK_MS = 30_000;
const REASON_CHARS = 32;

/** The way to the team's stream; `stop` ends what is under way. */
type Link =
  /** "pause": until the next try. "turned_away": until account data tells whether this account still belongs. */
  | { is: 'idle' | 'connection' | 'pause' | 'turned_away'; stop: () => void }
  /** The account data that a fresh refusal asks for may list the team as before, and does not end the block. */
  | { is: 'blocked'; reason: TeamBlock; isFreshRefusal: boolean; stop: () => void };
/** What the stream has told. When it is lost, its last items stay for a while. */
type News = Pick<MemberTeamView, 'items' | 'unreadTotal'> & { stream: 'connecting' | 'live' | 'reconnecting' };

const NO_ITEMS = { items: [], unreadTotal: 0 } as const;
const NO_NEWS: News = { stream: 'connecting', ...NO_ITEMS };
const nothingToStop = () => {};

export function createMemberTeam(first: TeamMembership, deps: MemberTeamDeps) {
  const { open, token, refreshToken, refreshMe, onChange, onRevoked, now, random, timers, log } = deps;
  const id = first.team_id;
  let membership = first;
  let link: Link = { is: 'idle', stop: nothingToStop };
  let news = NO_NEWS;
  const staleTimer = createTimerSlot(timers);
  /** Tries since the last greeting of the server. */
  let attempts = 0;
  let lastByeAt = Number.NEGATIVE_INFINITY;

  // Each call counts as a try, so it must be called once for each wait that is really scheduled.
  const backoffMs = () => teamStreamBackoff(attempts++, random());

  /** What the former link still says no longer counts. */
  function become(next: Link): Link {
    const former = link;
    // The new link is in place before the former one is stopped. If stopping makes a stream report
    // its end at once, that report already comes from an outdated link and is dropped.
    link = next;
    former.stop();
    return next;
  }
  function learn(latest: News) {
    // A timer left from an earlier loss would otherwise wipe the items that have just arrived.
    staleTimer.cancel();
    news = latest;
  }

  const connectAfter = (delayMs: number) => become({ is: 'pause', stop: timers.after(delayMs, () => void connect()) });

  async function connect() {
    const mine = become({ is: 'connection', stop: nothingToStop });
    const access = await attemptAsync(token, () => null);
    // The link may have moved on while the token was fetched. Opening now would leave a stream
    // that nothing stops.
    if (link !== mine) return;
    // A missing token is treated like a lost network, so it leads to the same choice of a next
    // step.
    if (!access) return handleEnd({ kind: 'network' });
    const during =
      <Told extends unknown[]>(take: (...told: Told) => void) =>
      (...told: Told) => {
        if (link === mine) take(...told);
      };
    const openedAt = now();
    try {
      const stream = open(id, access, {
        hello: during(() => {
          // Only the server's greeting resets the count. A connection that opens and ends without
          // one keeps adding to it.
          attempts = 0;
        }),
        state: during((state) => {
          learn({ stream: 'live', ...teamSidebarSnapshot(state) });
          onChange();
        }),
        notice: during(takeNotice),
        end: during((outcome) => handleEnd(outcome, openedAt)),
      });
      mine.stop = stream.close;
    } catch (error) {
      log.warn('aliran tim gagal dibuka', { errName: errName(error) });
      return handleEnd({ kind: 'network' });
    }
    onChange();
  }

  function takeNotice(event: TeamNoticeEvent) {
    // Removal gives no block reason, so the link becomes turned away. A disabled team is a block,
    // and a changed status only asks for account data, which then decides through apply.
    if (event === 'removed') revoke(null, 'removed');
    else if (event === 'team_disabled') revoke('team_disabled', 'blocked');
    else if (event === 'status_changed') refreshMe();
  }

  function handleEnd(outcome: TeamStreamOutcome, openedAt = Number.NEGATIVE_INFINITY) {
    // Measured from the later of the last goodbye and this opening, before lastByeAt is
    // overwritten. Opened at 10,000 with the last goodbye at 2,000, a goodbye at 13,000 comes
    // after 3,000 ms and is rapid; at 15,000 it is not, as the limit itself does not count.
    const isRapid = outcome.kind === 'bye' && now() - Math.max(lastByeAt, openedAt) < TEAM_RAPID_MS;
    if (outcome.kind === 'bye') lastByeAt = now();
    // The decision sees the count before this end is added; renewToken sees it afterwards.
    const next = teamStreamNext({ ...outcome, rapid: isRapid }, attempts++, random());
    log.info('aliran tim berakhir', {
      kind: outcome.kind,
      ...(outcome.kind === 'bye' && { reason: outcome.reason.slice(0, REASON_CHARS) }),
      ...(outcome.kind === 'http' && { status: outcome.status, errorCode: outcome.code }),
      ...next,
    });

    if (next.action === 'wait_me') {
      const cause = next.block ? 'blocked' : outcome.kind === 'bye' ? 'revoked' : 'not_member';
      return revoke(next.block, cause);
    }
    // Has to come before news turns to 'reconnecting'. Further failed tries then find the stream
    // no longer live and leave the timer alone, so the old items expire counted from the first
    // loss.
    if (news.stream === 'live') staleTimer.set(TEAM_LIMITS.staleItemsMs, forgetItems);
    news = { ...news, stream: 'reconnecting' };
    if (next.action === 'reconnect') connectAfter(next.delay_ms);
    else void renewToken();
    onChange();
  }
  function forgetItems() {
    news = { ...news, ...NO_ITEMS };
    onChange();
  }

  async function renewToken() {
    // After a greeting the count is 0, and the first end raises it to 1: the new token is tried at
    // once. A second end without a greeting makes it 2, and the next try waits for the backoff.
    const isFirst = attempts <= 1;
    // The refresh itself cannot be stopped, so the comparison after it decides whether its result
    // still matters.
    const mine = become({ is: 'pause', stop: nothingToStop });
    await attemptAsync(refreshToken, () => {});
    if (link !== mine) return;
    if (isFirst) void connect();
    else connectAfter(backoffMs());
  }

  function block(reason: TeamBlock, isFreshRefusal: boolean) {
    // A blocked link does not try to connect. It asks for account data at intervals, and apply
    // ends the block when that data allows it.
    become({ is: 'blocked', reason, isFreshRefusal, stop: timers.every(TEAM_LIMITS.blockedRecheckMs, refreshMe) });
    learn(NO_NEWS);
  }

  function revoke(reason: TeamBlock | null, cause: RevocationCause) {
    // Read before the branches below, which both reset news. Items kept from a lost stream still
    // count as access.
    const hadAccess = news.items.length > 0 || news.stream === 'live';
    if (reason) block(reason, true);
    else {
      const giveUp = () => connectAfter(backoffMs());
      // If account data has not moved the link within 30 seconds, connecting is tried again after
      // a backoff, so the team does not stay turned away for good.
      become({ is: 'turned_away', stop: timers.after(TEAM_WAIT_ME_FALLBACK_MS, giveUp) });
      learn(NO_NEWS);
    }
    onChange();
    // A block on a team that showed nothing is not reported as lost access. The other causes are
    // reported in any case.
    if (hadAccess || cause !== 'blocked') onRevoked(id, membership.name, cause);
    // Asked for after the link has moved, so that apply meets the blocked or turned away state.
    refreshMe();
  }

  return {
    view: (): MemberTeamView => ({
      teamId: id,
      name: membership.name,
      ownerName: membership.owner_name,
      role: membership.role,
      memberStatus: membership.status,
      ...news,
      ...(link.is === 'blocked' ? { stream: 'blocked', blocked: link.reason } : { blocked: null }),
    }),

    apply(next: TeamMembership, updateRequired: boolean) {
      membership = next;
      // A required update outweighs the member's status; an active member gives null, which means
      // no block.
      const reason = updateRequired ? 'update_required' : next.status === 'active' ? null : next.status;
      // After a fresh 'team_disabled', the first data that lists the member as active only clears
      // the flag, and the next such data lets the link connect again. The same reason as before
      // also leaves the block and its timer as they are.
      if (link.is === 'blocked' && (reason === link.reason || (reason === null && link.isFreshRefusal)))
        link.isFreshRefusal = false;
      else if (reason !== null) block(reason, false);
      else if (link.is === 'idle') void connect();
      else if (link.is === 'blocked' || link.is === 'turned_away') connectAfter(backoffMs());
    },
    // Cuts a pause or a turned away wait short and leaves a running connection alone. A block
    // stays, but the next account data without a reason may end it.
    reconnectNow() {
      if (link.is === 'blocked') link.isFreshRefusal = false;
      else if (link.is !== 'connection') void connect();
    },
    revoke,
    dispose() {
      // Moving to a new link also outdates a token fetch or refresh still under way. Idle is the
      // starting state as well, so a later apply for an active member would connect again.
      become({ is: 'idle', stop: nothingToStop });
      staleTimer.cancel();
    },
  };
}
