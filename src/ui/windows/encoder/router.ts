// Checks what the core sends, and hands it to the session that it is meant for.
import * as v from 'valibot';
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { listOf } from '../../../shared/base/schema-rules';
import {
  type EncoderEventChannel,
  LIVE_VIEW_ENC_EVENT_CHANNELS,
} from '../../../shared/sharing/live-view-encoder-channels';
import type { LiveViewEncError } from '../../../shared/sharing/live-view-encoder-errors';
import {
  CaptureTargetSchema,
  type EncoderBridge,
  EncoderPrefsSchema,
} from '../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_LIMITS } from '../../../shared/sharing/live-view-limits';
import { IceCandidatesSchema, IceServerSchema, SdpSchema } from '../../../shared/sharing/live-view-signalling';
import { EncTicketIdSchema, LiveViewSidSchema } from '../../../shared/sharing/live-view-values';
import {
  LIVE_VIEW_GPU_STATES,
  LIVE_VIEW_NEUTRAL_REASONS,
  LIVE_VIEW_QUALITY_MODES,
} from '../../../shared/sharing/live-view-vocabulary';
import { probeCodecList, probeEncoderList } from './codecs/codec-probes';
import type { HardwareMap } from './codecs/codec-ranking';
import type { EncoderEnvironment } from './environment';
import { createErrorReports } from './error-reports';
import { createEncoderSession, type EncoderSession } from './session/encoder-session';

type Event = { sid: string } & Record<string, unknown>;
type Handler = (event: Event) => void;

const MAX_SESSIONS = 4;
const EventSchema = v.looseObject({ sid: LiveViewSidSchema });
const iceServers = listOf(IceServerSchema, 0, LIVE_VIEW_LIMITS.iceServersMax);
const iceTransportPolicy = v.picklist(['all', 'relay']);
const quality = v.picklist(LIVE_VIEW_QUALITY_MODES);

export function createEncoderRouter(bridge: EncoderBridge, env: EncoderEnvironment) {
  const sessions = new Map<string, EncoderSession>();
  const subscriptions = createEndings();
  const { send } = bridge;
  const report = createErrorReports(send, env.timers);
  let hardware: HardwareMap = {};

  /** Reports what does not fit, and answers null then. */
  function check<Schema extends v.GenericSchema>(
    schema: Schema,
    value: unknown,
    sid: string | null,
    code: LiveViewEncError = 'bad_event',
  ) {
    const read = v.safeParse(schema, value);
    if (!read.success) report(code, sid);
    return read.success ? read.output : null;
  }

  const forSession =
    <Schema extends v.GenericSchema>(
      schema: Schema,
      act: (session: EncoderSession, fields: v.InferOutput<Schema>, sid: string) => void,
      code?: LiveViewEncError,
    ): Handler =>
    (event) => {
      const session = sessions.get(event.sid);
      if (!session) return report('unknown_session', event.sid);
      const fields = check(schema, event, event.sid, code);
      if (fields !== null) act(session, fields, event.sid);
    };

  function start(event: Event) {
    const { sid } = event;
    const fields = !sessions.has(sid) && check(v.object({ iceServers, iceTransportPolicy, quality }), event, sid);
    if (!fields) return;
    const profile = check(v.optional(v.picklist(['classic', 'v2'])), event['profile'], sid) ?? 'classic';
    const gpu = check(v.optional(v.picklist(LIVE_VIEW_GPU_STATES)), event['gpu'], sid) ?? 'unknown';
    if (sessions.size >= MAX_SESSIONS) return report('too_many_sessions', sid);
    attempt(
      () =>
        sessions.set(
          sid,
          createEncoderSession({ sid, ...fields, profile, gpu }, { env, send, hwHint: () => hardware }),
        ),
      () => report('peer_connection_failed', sid),
    );
  }

  function end({ sid }: { sid: string }) {
    sessions.get(sid)?.end();
    sessions.delete(sid);
  }

  const handlers: Record<EncoderEventChannel, Handler> = {
    'liveViewEnc:start': start,
    'liveViewEnc:end': end,
    'liveViewEnc:offer': forSession(v.object({ sdp: SdpSchema }), (session, { sdp }) => session.offer(sdp)),
    'liveViewEnc:candidates': forSession(v.object({ candidates: IceCandidatesSchema }), (session, { candidates }) =>
      session.candidates(candidates),
    ),
    'liveViewEnc:capture': forSession(
      v.object({ ticketId: v.string(), target: v.optional(v.unknown()) }),
      (session, { ticketId, target }, sid) => {
        const box = check(v.optional(CaptureTargetSchema), target, sid, 'target_invalid') ?? null;
        session.captureView(v.is(EncTicketIdSchema, ticketId) ? ticketId : null, box);
      },
    ),
    'liveViewEnc:neutral': forSession(
      v.object({ reason: v.fallback(v.picklist(LIVE_VIEW_NEUTRAL_REASONS), 'service_error') }),
      (session, { reason }) => session.showNeutral(reason),
    ),
    'liveViewEnc:quality': forSession(v.object({ mode: quality }), (session, { mode }) => session.setQuality(mode)),
    'liveViewEnc:pause': forSession(v.object({ paused: v.boolean() }), (session, { paused }) =>
      session.setPaused(paused),
    ),
    'liveViewEnc:setConfiguration': forSession(
      v.object({ iceServers: v.optional(iceServers), iceTransportPolicy }),
      (session, settings) => session.setConfiguration(settings),
    ),
    'liveViewEnc:dcSend': forSession(v.object({ data: v.string() }), (session, { data }) => session.dcSend(data)),
    'liveViewEnc:prefs': forSession(EncoderPrefsSchema, (session, prefs) => session.setPrefs(prefs), 'prefs_invalid'),
    'liveViewEnc:target': forSession(
      CaptureTargetSchema,
      (session, target) => session.setTarget(target),
      'target_invalid',
    ),
  };

  function receive(channel: EncoderEventChannel, payload: unknown) {
    const event = check(EventSchema, payload, null);
    if (event)
      attempt(
        () => handlers[channel](event),
        () => report('renderer_exception'),
      );
  }

  /** The core takes this report as the sign that the page is ready. */
  async function sendCaps() {
    const [codecs, { encoders, hw }] = await Promise.all([
      attemptAsync(
        () => probeCodecList(env),
        () => [],
      ),
      attemptAsync(
        () => probeEncoderList(env),
        () => ({ encoders: [], hw: {} }),
      ),
    ]);
    hardware = hw;
    send('liveViewEnc:caps', { codecs, encoders });
  }

  return Object.freeze({
    start() {
      for (const channel of LIVE_VIEW_ENC_EVENT_CHANNELS)
        subscriptions.add(bridge.on(channel, (payload) => receive(channel, payload)));
      sendCaps();
    },
    stop() {
      subscriptions.endAll();
      for (const sid of sessions.keys()) end({ sid });
    },
  });
}
