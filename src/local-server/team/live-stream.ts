// The stream in which a member's desktop follows a team's channels: server-sent events, with the whole state each time.
import { randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { stream } from 'hono/streaming';
import { createEvent } from '../../shared/base/event';
import { TEAM_LIMITS } from '../../shared/sharing/team-contract';
import type { AccountService } from '../account/account-service';
import { type Clock, isoTime, SECOND_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import type { Routes } from '../frame/front-door';
import { followState } from '../frame/newest-state';
import { Refusal } from '../frame/refusal';
import type { NodeRequest } from '../frame/request-body';
import type { Hub } from '../hub/hub';
import type { Shares } from './shares';
import type { TeamAccess } from './team-access';
import type { Teams } from './teams';

export type LiveStreamDeps = {
  account: Pick<AccountService, 'accounts' | 'logins' | 'configuration'>;
  hub: Hub;
  teams: Pick<Teams, 'onChange'>;
  shares: Pick<Shares, 'onChange'>;
  access: TeamAccess;
};

/** A desktop hangs up after 45 s of silence. */
const BEAT_MS = 15 * SECOND_MS;
const BUSY_RETRY_S = 30;
const NOTICES = new Map([
  ['team_not_member', 'removed'],
  ['team_disabled', 'team_disabled'],
]);

/**
 * Registers the route and answers a handle for counting and stopping. The streams share `open`,
 * `shaken` and `isStopping`, and `shaken` is among the news that each one follows, so emitting it
 * brings them to look at the other two again.
 */
export function serveTeamStream(routes: Routes, { clock, onError }: Frame, deps: LiveStreamDeps) {
  const { account, hub, teams, shares, access } = deps;
  const { accounts, logins, configuration } = account;
  const shaken = createEvent<void>(onError);
  // Oldest first, since new places go to the end. The array is replaced and not changed in place.
  let open: Array<{ loginId: string; teamId: string }> = [];
  let isStopping = false;

  /** Answers the new stream's own mark: it goes on for as long as that is in the list. */
  function takePlace(loginId: string, teamId: string) {
    const ofLogin = open.filter((one) => one.loginId === loginId);
    const ofTeam = ofLogin.filter((one) => one.teamId === teamId);
    // At the limit for one team, the oldest stream of the same login and team gives way, so a
    // desktop that reconnects is not kept out by its own old connection. That leaves the login's
    // total as it was, which is why the limit per login counts only when nothing gives way.
    const oldest = ofTeam.length >= TEAM_LIMITS.streamsPerTeam ? ofTeam[0] : undefined;
    if (!oldest && ofLogin.length >= TEAM_LIMITS.streamsPerLogin) {
      throw new Refusal(429, 'too_many_streams', 'Too many streams are open.', { retryAfterS: BUSY_RETRY_S });
    }
    // Found again by identity: two streams of one login and team hold equal fields but are two
    // places.
    const place = { loginId, teamId };
    open = [...open.filter((one) => one !== oldest), place];
    // Only after the list has changed, so that the stream that lost its place finds itself
    // missing.
    shaken.emit();
    return place;
  }

  routes.get('/v1/desktop/team/live', (call: Context<NodeRequest>) => {
    const { login, account } = logins.authenticate(call.req.header('Authorization'));
    const teamId = call.req.header('X-HV-Team') ?? '';
    // Refuses before a place is taken and before the stream begins: the caller gets a plain HTTP
    // error, and no running stream is pushed out for it.
    access.admit(teamId, account.id);
    const place = takePlace(login.id, teamId);
    call.header('Content-Type', 'text/event-stream');

    return stream(call, async (lines) => {
      const say = (event: string, data: object) =>
        lines.write(`event: ${event}\ndata: ${JSON.stringify({ ...data, at: isoTime(clock.now()) })}\n\n`);
      let said = '';

      async function sayState() {
        // Admitted anew for each state, because the membership, the account or the switch may have
        // changed since. A refusal here becomes the notice in `say` below.
        const devices = access.computersFor(access.admit(teamId, account.id), account.id);
        // Compares the devices alone. With `version` or `at` in it, no two states would be equal
        // and every piece of news would be sent.
        const state = JSON.stringify(devices);
        if (state !== said) await say('state', { version: clock.now(), devices });
        said = state;
      }

      await say('hello', { stream_id: randomUUID(), features: ['team'] });
      await followState(call.env.outgoing, {
        news: [
          shaken.on,
          teams.onChange,
          shares.onChange,
          accounts.onChange,
          configuration.onChange,
          logins.onEnded,
          hub.links.onUp,
          hub.links.onDown,
          hub.inventories.onChange,
          hub.devices.onForgotten,
        ],
        holds: [beat(clock, () => void lines.write(':\n\n')), () => (open = open.filter((one) => one !== place))],
        // Answering false ends the stream. Stopping says goodbye first, while a lost place or an
        // ended login ends it without a word.
        async say() {
          if (isStopping) await say('bye', { reason: 'draining' });
          if (isStopping || !open.includes(place) || !logins.get(login.id)) return false;
          try {
            await sayState();
            return true;
          } catch (error) {
            // Only a refusal is something to tell the member; other errors go on to the caller.
            if (!(error instanceof Refusal)) throw error;
            await say('notice', { kind: 'team', event: NOTICES.get(error.code) ?? 'status_changed' });
            return false;
          }
        },
      });
    });
  });

  return Object.freeze({
    count: () => open.length,
    stop() {
      isStopping = true;
      shaken.emit();
    },
  });
}

/**
 * Runs first after one full interval, then sets the next timer itself. The answer is a closure
 * that reads `cancel` when called: handing out `cancel` directly would stop only the first timer.
 */
function beat(clock: Clock, run: () => void) {
  let cancel = clock.after(BEAT_MS, again);
  function again() {
    run();
    cancel = clock.after(BEAT_MS, again);
  }
  return () => cancel();
}
