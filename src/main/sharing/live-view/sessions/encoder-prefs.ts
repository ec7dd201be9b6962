// Hands the viewer's wishes for the picture on to the encoder.
import type { EncoderPrefs } from '../../../../shared/sharing/live-view-encoder-messages';
import { liveViewEffectiveRelayCapKbps } from '../../../../shared/sharing/live-view-geometry';
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewSessionDeps } from './session-deps';
import type { SessionFacts } from './session-record';

const CLASSIC: EncoderPrefs = {
  quality: 'klasik',
  fit: 'pas',
  maxFps: 30,
  relayCapKbps: LIVE_VIEW_V2.relayCapKbps,
  fastStart: false,
  statsMs: LIVE_VIEW_V2.statsMs,
  decode: [],
};

export function createEncoderPrefs(
  { encoder, policy }: Pick<LiveViewSessionDeps, 'encoder' | 'policy'>,
  session: SessionFacts,
) {
  let sentKey = '';

  function send(prefs: EncoderPrefs) {
    const key = JSON.stringify(prefs);
    if (session.profileMax !== 'v2' || key === sentKey) return;
    sentKey = key;
    encoder.send('liveViewEnc:prefs', { sid: session.sid, ...prefs });
  }

  return Object.freeze({
    follow() {
      const { prefs } = session;
      if (!prefs) return;
      send({
        quality: policy.options().compat ? 'klasik' : prefs.quality,
        fit: prefs.fit,
        maxFps: prefs.max_fps,
        relayCapKbps: liveViewEffectiveRelayCapKbps(prefs.relay_cap_kbps),
        fastStart: prefs.fast_start,
        statsMs: prefs.stats_ms,
        decode: prefs.decode,
      });
    },
    /** A viewer that talks on without having sent wishes has none, and the encoder need not wait for them. */
    settle() {
      if (!session.prefs) send(CLASSIC);
    },
  });
}
