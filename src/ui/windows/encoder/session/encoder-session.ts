// One peer connection to one viewer. It only answers and reports: the core decides what happens, and when it ends.
import type {
  EncoderBridge,
  EncoderPrefs,
  IceTransportPolicy,
} from '../../../../shared/sharing/live-view-encoder-messages';
import type { LiveViewGpuState, LiveViewQualityMode } from '../../../../shared/sharing/live-view-vocabulary';
import type { HardwareMap } from '../codecs/codec-ranking';
import type { EncoderEnvironment } from '../environment';
import { createErrorReports } from '../error-reports';
import { createSessionVideo } from '../video/session-video';
import { createCandidateBatcher } from './candidate-batcher';
import { createDataChannels } from './data-channels';
import type { SessionContext } from './session-context';
import { createSignalling } from './signalling';
import { createStatistics } from './statistics';

export type IceSettings = { iceServers?: RTCIceServer[]; iceTransportPolicy: IceTransportPolicy };
export type SessionStart = IceSettings & {
  sid: string;
  quality: LiveViewQualityMode;
  profile: 'classic' | 'v2';
  gpu: LiveViewGpuState;
};
export type EncoderSessionDeps = { env: EncoderEnvironment; send: EncoderBridge['send']; hwHint: () => HardwareMap };
export type EncoderSession = ReturnType<typeof createEncoderSession>;

export function createEncoderSession(start: SessionStart, { env, send, hwHint }: EncoderSessionDeps) {
  const { sid, iceServers, iceTransportPolicy, quality, gpu } = start;
  const allowV2 = start.profile === 'v2';
  const pc = env.createPeerConnection({
    iceServers,
    iceTransportPolicy,
    bundlePolicy: 'max-bundle',
    rtcpMuxPolicy: 'require',
  });
  let policy = iceTransportPolicy;
  let isEnded = false;
  let lastState = '';

  const report = createErrorReports((...message) => session.send(...message), env.timers);
  const session: SessionContext = {
    sid,
    env,
    isEnded: () => isEnded,
    send: (...message) => (isEnded ? undefined : send(...message)),
    error: (code) => report(code, sid),
    sender: () => signalling.sender(),
    lastPlan: () => signalling.lastPlan(),
  };
  const isRelayed = (): boolean => statistics.way().path !== 'p2p';
  const video = createSessionVideo({
    session,
    quality,
    allowV2,
    gpu,
    hwHint,
    isRelayed,
    isRelayOnly: () => policy === 'relay',
  });
  const channels = createDataChannels(session, emitState);
  const signalling = createSignalling({ session, pc, video, allowV2, onAnswered });
  const statistics = createStatistics({ session, pc, video, onPathChange });
  const takeCandidate = createCandidateBatcher(session);

  function emitState() {
    const state = { sid, connection: pc.connectionState, channels: channels.states(), ...statistics.way() };
    if (JSON.stringify(state) === lastState) return;
    lastState = JSON.stringify(state);
    session.send('liveViewEnc:state', state);
  }

  function onPathChange() {
    emitState();
    video.notePath();
  }

  function onAnswered() {
    const transport = session.sender()?.transport?.iceTransport;
    if (transport) transport.onselectedcandidatepairchange = () => statistics.probePath(3);
    video.scheduleParams();
    statistics.start();
  }

  pc.onicecandidate = ({ candidate }) => takeCandidate(candidate);
  pc.ondatachannel = ({ channel }) => channels.accept(channel);
  pc.oniceconnectionstatechange = () =>
    ['connected', 'completed'].includes(pc.iceConnectionState) && statistics.probePath(5);
  pc.onconnectionstatechange = () => {
    emitState();
    if (pc.connectionState !== 'connected') return;
    statistics.probePath(5);
    statistics.start();
  };
  emitState();

  return Object.freeze({
    offer: signalling.offer,
    candidates: signalling.candidates,
    dcSend: channels.send,
    captureView: video.captureView,
    showNeutral: video.showNeutral,
    setQuality: video.setQuality,
    setPaused: video.setPaused,
    setTarget: video.setTarget,
    setConfiguration({ iceServers, iceTransportPolicy }: IceSettings) {
      policy = iceTransportPolicy;
      signalling.setConfiguration({ iceTransportPolicy, ...(iceServers && { iceServers }) });
    },
    setPrefs(prefs: EncoderPrefs) {
      if (!allowV2) return;
      const isFirst = !video.hasPrefs();
      video.setPrefs(prefs);
      statistics.setInterval(prefs.statsMs, { isUrgent: isFirst });
    },
    async end() {
      isEnded = true;
      statistics.stop();
      video.stop();
      await channels.close();
      pc.close();
    },
  });
}
