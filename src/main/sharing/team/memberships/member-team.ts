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

export function createMemberTeam(first: TeamMembership, deps: MemberTeamDeps) {
  const { open, token, refreshToken, refreshMe, onChange, onRevoked, now, random, timers, log } = deps;
  const retryTimer = createTimerSlot(timers);
  const staleTimer = createTimerSlot(timers);
  const fallbackTimer = createTimerSlot(timers);
  const recheckTimer = createTimerSlot(timers);
  const allTimers = [retryTimer, staleTimer, fallbackTimer, recheckTimer];

  const id = first.team_id;
  const nothing = { items: [] as readonly TeamChannelItem[], unreadTotal: 0 };
  let membership = first;
  let state: MemberTeamView['stream'] = 'connecting';
  let blocked: TeamBlock | null = null;
  let isBlockFromStream = false;
  /** The account data that a refusal asks for may list the team as before. The next try would only be refused again. */
  let isRefusalFresh = false;
  let shown = nothing;
  let stream: TeamStream | null = null;
  /** Grows with every connection and every end: what an earlier one still says no longer counts. */
  let run = 0;
  let attempts = 0;
  let lastByeAt = Number.NEGATIVE_INFINITY;
  let openedAt = Number.NEGATIVE_INFINITY;
  let waitsForMe = false;
  let isDisposed = false;

  const backoffMs = () => teamStreamBackoff(attempts++, random());

  function close() {
    run++;
    const closed = stream;
    stream = null;
    closed?.close();
  }
  function stopAll() {
    close();
    for (const timer of allTimers) timer.cancel();
  }
  const connectAfter = (delayMs: number) => retryTimer.set(delayMs, () => void connect());

  function block(reason: TeamBlock, isFromStream: boolean) {
    stopAll();
    blocked = reason;
    isBlockFromStream = isFromStream;
    state = 'blocked';
    waitsForMe = false;
    shown = nothing;
    recheck();
  }
  function recheck() {
    recheckTimer.set(TEAM_LIMITS.blockedRecheckMs, () => {
      recheck();
      refreshMe();
    });
  }

  async function connect() {
    retryTimer.cancel();
    if (isDisposed || blocked || stream) return;
    const mine = ++run;
    const isCurrent = () => mine === run && !isDisposed;
    if (state !== 'reconnecting') state = 'connecting';
    const access = await attemptAsync(token, () => null);
    if (!isCurrent()) return;
    if (!access) return handleEnd({ kind: 'network' });
    openedAt = now();
    const during =
      <News extends unknown[]>(take: (...news: News) => void) =>
      (...news: News) => {
        if (isCurrent()) take(...news);
      };
    try {
      stream = open(id, access, {
        hello: during(() => {
          attempts = 0;
          fallbackTimer.cancel();
          waitsForMe = false;
        }),
        state: during((news) => {
          shown = teamSidebarSnapshot(news);
          state = 'live';
          staleTimer.cancel();
          onChange();
        }),
        notice: during(takeNotice),
        end: during((outcome, { aborted }) => {
          stream = null;
          if (!aborted) handleEnd(outcome);
        }),
      });
    } catch (error) {
      log.warn('aliran tim gagal dibuka', { errName: errName(error) });
      return handleEnd({ kind: 'network' });
    }
    onChange();
  }

  function takeNotice(event: TeamNoticeEvent) {
    if (event === 'removed') revoke(null, 'removed');
    else if (event === 'team_disabled') revoke('team_disabled', 'blocked');
    else if (event === 'status_changed') refreshMe();
  }

  function markReconnecting() {
    state = 'reconnecting';
    if (!staleTimer.isSet()) {
      staleTimer.set(TEAM_LIMITS.staleItemsMs, () => {
        shown = nothing;
        onChange();
      });
    }
  }

  function handleEnd(outcome: TeamStreamOutcome) {
    const isRapid = outcome.kind === 'bye' && now() - Math.max(lastByeAt, openedAt) < TEAM_RAPID_MS;
    if (outcome.kind === 'bye') lastByeAt = now();
    openedAt = Number.NEGATIVE_INFINITY;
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
    markReconnecting();
    if (next.action === 'reconnect') connectAfter(next.delay_ms);
    else void renewToken();
    onChange();
  }

  async function renewToken() {
    const mine = run;
    const isFirst = attempts <= 1;
    await attemptAsync(refreshToken, () => {});
    if (mine !== run || isDisposed || blocked) return;
    if (isFirst) void connect();
    else connectAfter(backoffMs());
  }

  function revoke(reason: TeamBlock | null, cause: RevocationCause) {
    const hadAccess = shown.items.length > 0 || state === 'live';
    isRefusalFresh = reason !== null;
    if (reason) block(reason, true);
    else {
      stopAll();
      shown = nothing;
      state = 'connecting';
      waitsForMe = true;
      fallbackTimer.set(TEAM_WAIT_ME_FALLBACK_MS, () => {
        waitsForMe = false;
        connectAfter(backoffMs());
      });
    }
    onChange();
    if (hadAccess || cause !== 'blocked') onRevoked(id, membership.name, cause);
    refreshMe();
  }

  return {
    view: (): MemberTeamView => ({
      teamId: id,
      name: membership.name,
      ownerName: membership.owner_name,
      role: membership.role,
      memberStatus: membership.status,
      stream: state,
      blocked,
      ...shown,
    }),

    apply(next: TeamMembership, updateRequired: boolean) {
      const isAskedByRefusal = isRefusalFresh;
      isRefusalFresh = false;
      membership = next;
      const reason = updateRequired ? 'update_required' : next.status === 'active' ? null : next.status;
      if (reason) {
        if (blocked !== reason || isBlockFromStream) block(reason, false);
        return;
      }
      if (blocked && isAskedByRefusal) return;
      const hasWaited = blocked !== null || waitsForMe;
      if (blocked) {
        blocked = null;
        state = 'connecting';
        recheckTimer.cancel();
      }
      if (stream || (retryTimer.isSet() && !waitsForMe)) return;
      fallbackTimer.cancel();
      waitsForMe = false;
      if (hasWaited) connectAfter(backoffMs());
      else void connect();
    },
    reconnectNow() {
      isRefusalFresh = false;
      if (blocked || stream) return;
      fallbackTimer.cancel();
      waitsForMe = false;
      void connect();
    },
    revoke,
    dispose() {
      isDisposed = true;
      stopAll();
    },
  };
}
