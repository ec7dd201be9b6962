// What the hub hears of one session. What cannot be sent waits until the hub asks for the session again.
import type { LiveViewDesktopFrame } from '../../../../shared/sharing/live-view-frames';
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { LiveViewSessionDeps } from './session-deps';
import type { SessionFacts } from './session-record';

const OUTBOX_MAX = 96;

type Fields<Frame> = Frame extends unknown ? Omit<Frame, 'v' | 'type' | 'sid'> : never;
export const hubFrame = (sid: string, fields: Fields<LiveViewDesktopFrame>): LiveViewDesktopFrame => ({
  v: 1,
  type: 'live_view',
  sid,
  ...fields,
});

export type HubReports = ReturnType<typeof createHubReports>;

export function createHubReports(
  { sendHub, now, timers }: Pick<LiveViewSessionDeps, 'sendHub' | 'now' | 'timers'>,
  session: SessionFacts,
) {
  const outbox: LiveViewDesktopFrame[] = [];
  const switchTimer = createTimerSlot(timers);
  const shown = () => ({ account: session.account, service: session.serviceType, mode: session.mode });
  const shownKey = () => JSON.stringify(shown());
  let switched = { key: shownKey(), at: -Infinity };
  let connected: { path: 'p2p' | 'relay'; relay_proto: SessionFacts['relayProto'] } | null = null;

  function deliver(frame: LiveViewDesktopFrame) {
    if (sendHub(frame) || session.ended) return;
    if (outbox.push(frame) > OUTBOX_MAX) outbox.shift();
  }
  const send = (fields: Fields<LiveViewDesktopFrame>) => deliver(hubFrame(session.sid, fields));

  function sendSwitched() {
    if (shownKey() === switched.key) return;
    switched = { key: shownKey(), at: now() };
    send({ op: 'state', state: 'service_switched', ...shown() });
  }

  function sendState() {
    if (session.state === 'authorized') send({ op: 'state', state: 'authorized' });
    else if (connected) send({ op: 'state', state: 'connected', stats: connected });
    else send({ op: 'state', state: 'ready', mode: session.mode });
  }

  return Object.freeze({
    send,
    sendState,
    hasToldConnected: () => connected !== null,
    /** Only when the way is a new one. */
    tellConnected(path: 'p2p' | 'relay') {
      const protocol = path === 'relay' ? session.relayProto : null;
      if (connected?.path === path && connected.relay_proto === protocol) return;
      connected = { path, relay_proto: protocol };
      send({ op: 'state', state: 'connected', stats: connected });
    },
    /** The hub takes few frames, so of quick switches it hears only the last. */
    follow() {
      if (switchTimer.isSet() || shownKey() === switched.key) return;
      const waitMs = Math.min(switched.at - now(), 0) + LIVE_VIEW_V2.serviceSwitchedMinMs;
      if (waitMs > 0) switchTimer.set(waitMs, sendSwitched);
      else sendSwitched();
    },
    resend() {
      for (const frame of outbox.splice(0)) deliver(frame);
      sendState();
    },
    stop: switchTimer.cancel,
  });
}
