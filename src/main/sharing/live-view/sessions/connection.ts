// The way between the two peers: through a relay only until the PIN is proven, and sought anew when it fails.
import type { EncoderReports, IceTransportPolicy } from '../../../../shared/sharing/live-view-encoder-messages';
import type { IceServer } from '../../../../shared/sharing/live-view-signalling';
import type { HubReports } from './hub-reports';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type Writes } from './session-record';

const RESTART_FAILED_MS = 5_000;
const RESTART_FAILED_MAX_MS = 60_000;

type EncoderState = EncoderReports['liveViewEnc:state'];
type Deps = Pick<LiveViewSessionDeps, 'encoder' | 'policy' | 'now' | 'log'>;
type Hub = Pick<HubReports, 'send' | 'sendState' | 'tellConnected' | 'hasToldConnected'>;

export const hasTurnServer = (servers: readonly IceServer[]) =>
  servers.some(
    ({ urls, username, credential }) =>
      username !== undefined && credential !== undefined && urls.some((url) => /^turns?:/i.test(url)),
  );

export function createConnection(
  { encoder, policy, now, log }: Deps,
  session: Writes<'state' | 'path' | 'relayProto'>,
  hub: Hub,
  iceServers: readonly IceServer[],
) {
  const { sid } = session;
  let hasTurn = hasTurnServer(iceServers);
  const wantedPolicy = (): IceTransportPolicy =>
    hasTurn && (policy.options().relayOnly || !isAuthorized(session)) ? 'relay' : 'all';
  let icePolicy = wantedPolicy();
  let state: EncoderState['connection'] = 'new';
  let restart = { at: -Infinity, gapMs: RESTART_FAILED_MS };

  function askForRestart() {
    const sinceMs = now() - restart.at;
    if (sinceMs < restart.gapMs) return;
    const keepsFailing = sinceMs < 2 * restart.gapMs;
    restart = { at: now(), gapMs: keepsFailing ? Math.min(2 * restart.gapMs, RESTART_FAILED_MAX_MS) : restart.gapMs };
    hub.send({ op: 'restart_request', reason: 'failed' });
  }

  function notePath({ path, relayProto }: Pick<EncoderState, 'path' | 'relayProto'>) {
    if (path !== null) {
      session.path = path;
      session.relayProto = relayProto;
    }
    if (state === 'connected' && session.path !== null) hub.tellConnected(session.path);
  }

  function applyPolicy(reason: 'authorized' | 'policy') {
    if (wantedPolicy() === icePolicy) return;
    icePolicy = wantedPolicy();
    encoder.send('liveViewEnc:setConfiguration', { sid, iceTransportPolicy: icePolicy });
    hub.send({ op: 'restart_request', reason });
  }

  return Object.freeze({
    notePath,
    follow: () => applyPolicy('policy'),
    icePolicy: () => icePolicy,
    /** The owner wants relays only, and there is none. */
    lacksRelay: () => !hasTurn && policy.options().relayOnly,

    start() {
      if (!hasTurn) log.warn('sesi Tampilan Langsung tanpa TURN (hanya dev/uji): ICE langsung sejak awal', { sid });
      encoder.acquire(sid);
      encoder.send('liveViewEnc:start', {
        sid,
        iceServers,
        iceTransportPolicy: icePolicy,
        quality: 'auto',
        profile: session.profileMax,
        gpu: policy.gpu(),
      });
    },

    /** With new logins, for a session that was extended. */
    replaceServers(servers: readonly IceServer[]) {
      hasTurn ||= hasTurnServer(servers);
      encoder.send('liveViewEnc:setConfiguration', { sid, iceServers: servers, iceTransportPolicy: icePolicy });
    },

    onProven() {
      // The PIN can come before the encoder knows the way; the hub still expects "connected" first.
      if (!hub.hasToldConnected()) hub.tellConnected(session.path ?? (icePolicy === 'relay' ? 'relay' : 'p2p'));
      hub.sendState();
      applyPolicy('authorized');
    },

    onEncoderState(report: EncoderState) {
      const before = state;
      state = report.connection;
      notePath(report);
      if (state === 'connected') {
        restart.gapMs = RESTART_FAILED_MS;
        if (session.state === 'ready') session.state = 'connected';
      }
      if (state === 'disconnected' && before === 'connected') hub.send({ op: 'state', state: 'disconnected' });
      if (state === 'failed') askForRestart();
    },
  });
}
