// One session as the hub holds it: it passes signals between the two ends, renews the lease and keeps the times.
import { randomUUID } from 'node:crypto';
import { attempt } from '../../shared/base/attempt';
import type { Unsubscribe } from '../../shared/base/event';
import type { LiveViewStartFrame } from '../../shared/sharing/live-view-frames';
import { LIVE_VIEW_LIMITS as LIMITS } from '../../shared/sharing/live-view-limits';
import type { LiveViewEndReason } from '../../shared/sharing/live-view-vocabulary';
import { createAttemptLimit } from '../frame/attempt-limit';
import { type Clock, isoTime, MINUTE_MS, SECOND_MS } from '../frame/clock';
import type { HubFrame, Link } from '../hub/link';
import type { DesktopSignal, ViewerNews, ViewerSignal } from './signals';

/**
 * Runs one live view session from its start to its single end. `start` tells the viewer and the
 * desktop, then sets alarms for the first answer, the expiry and the next lease. Signals pass in
 * both directions; while the desktop is away the viewer's are held, and they follow the repeated
 * start when it returns. Each way to finish goes through the inner `end`, which cancels the alarms
 * and reports the reason, along with the end frame if an absent desktop still has to hear it.
 */
export type SessionEnd = { reason: LiveViewEndReason; wasAuthorized: boolean; untold: HubFrame | null };
export type HubSessionDeps = {
  clock: Clock;
  wish: Pick<LiveViewStartFrame, 'account' | 'service' | 'mode' | 'viewer' | 'ice_servers'>;
  link: Link;
  /** Who would have to make room. */
  worksThere: string | null;
  tellViewer: (news: ViewerNews) => void;
  /** Why the viewer may no longer watch, if so. */
  checkViewer: () => LiveViewEndReason | null;
  onProven: () => void;
  /** `untold` is the end that a desktop which is away has yet to hear. */
  onEnded: (end: SessionEnd) => void;
};
export type HubSession = ReturnType<typeof createHubSession>;

export function createHubSession(deps: HubSessionDeps) {
  const { clock, wish, link: first, worksThere, tellViewer, checkViewer, onProven, onEnded } = deps;
  const sid = randomUUID();
  // Fixed at creation: renewing moves `lease_until` forward but leaves this time as it is.
  const expiresAt = clock.now() + LIMITS.durationDefaultMin * MINUTE_MS;
  const pace = createAttemptLimit(clock, { max: LIMITS.hubFramesPerMinute, spanMs: MINUTE_MS });
  const alarms = new Map<'pending' | 'lease' | 'away' | 'expiry', Unsubscribe>();
  /** From the viewer, while the desktop is away. */
  const waiting: ViewerSignal[] = [];
  let link: Link | null = first;
  let wasAuthorized = false;
  let isOver = false;

  const frameOf = (fields: object): HubFrame => ({ type: 'live_view', sid, ...fields });
  const send = (fields: object) => link?.send(frameOf(fields));
  const times = () => ({
    lease_until: isoTime(clock.now() + LIMITS.leaseDefaultS * SECOND_MS),
    expires_at: isoTime(expiresAt),
  });
  const sendStart = (redeliver: boolean) =>
    send({ op: 'start', ...wish, ...times(), idle_s: LIMITS.idleDefaultS, redeliver, resume: false });

  function end(reason: LiveViewEndReason, isKnownToDesktop = false) {
    if (isOver) return;
    // Set before the callbacks run, so an end that they trigger in turn does nothing and the
    // viewer hears only one.
    isOver = true;
    for (const cancel of alarms.values()) cancel();
    const frame = isKnownToDesktop ? null : frameOf({ op: 'end', reason });
    if (frame) link?.send(frame);
    tellViewer({ op: 'end', reason });
    // With a link the frame has just been sent and nothing is owed. Without one it is handed on,
    // unless the desktop ended the session itself, in which case `frame` is null.
    onEnded({ reason, wasAuthorized, untold: link ? null : frame });
  }

  function review() {
    const reason = checkViewer();
    if (reason) end(reason);
  }

  function renewLater() {
    const renew = () => {
      review();
      // `review` may have ended the session. Going on would send a lease for it and set an alarm
      // after `end` had cancelled them.
      if (isOver) return;
      send({ op: 'lease', ...times() });
      renewLater();
    };
    alarms.set('lease', clock.after(LIMITS.leaseRenewS * SECOND_MS, renew));
  }

  return Object.freeze({
    sid,
    start() {
      const endFor = (reason: LiveViewEndReason) => () => end(reason);
      tellViewer({ op: 'session', sid, iceServers: wish.ice_servers, worksThere });
      sendStart(false);
      alarms.set('pending', clock.after(LIMITS.hubPendingTimeoutMs, endFor('connect_timeout')));
      alarms.set('expiry', clock.at(expiresAt, endFor('expired')));
      renewLater();
    },
    /** Throws when there were too many. Each end has its own count, so that neither can silence the other. */
    fromViewer(signal: ViewerSignal) {
      // Counted before the signal is held, so the pace also limits how much can gather in
      // `waiting`.
      pace.count('viewer');
      if (link) send(signal);
      else waiting.push(signal);
    },
    fromDesktop(signal: DesktopSignal) {
      if (signal.op === 'state') {
        if (signal.state === 'ended' || signal.state === 'rejected') return end(signal.reason ?? 'error', true);
        // Any other state is an answer from the desktop, so the connect timeout no longer applies,
        // even before the PIN is proven.
        alarms.get('pending')?.();
        if (signal.state === 'authorized' && !wasAuthorized) {
          wasAuthorized = true;
          onProven();
        }
      }
      // Over the pace, a signal is only kept from the viewer and nothing is thrown. States were
      // handled above, so a flood cannot hide an authorization or an end.
      const isInPace = attempt(
        () => pace.count('desktop'),
        () => null,
      );
      if (isInPace) tellViewer(signal);
    },
    desktopLeft() {
      // A second report must not restart the offline time that is already running.
      if (!link) return;
      link = null;
      alarms.set(
        'away',
        clock.after(LIMITS.hubDesktopOfflineMs, () => end('desktop_offline')),
      );
    },
    desktopReturned(returned: Link) {
      alarms.get('away')?.();
      link = returned;
      sendStart(true); // only this makes the desktop send what it has kept meanwhile
      // Emptied while it is read, so a later return does not send the same signals twice.
      for (const signal of waiting.splice(0)) send(signal);
    },
    review,
    isProven: () => wasAuthorized,
    end: (reason: LiveViewEndReason) => end(reason),
  });
}
