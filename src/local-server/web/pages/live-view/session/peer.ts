// The viewer's end of the connection. It makes every offer, one at a time, and knows its desktop by the fingerprint.
import { LIVE_VIEW_LIMITS as LIMITS } from '../../../../../shared/sharing/live-view-limits';
import { computeSas, extractSdpFingerprint } from '../../../../../shared/sharing/live-view-session-code';
import type { IceCandidate, IceServer } from '../../../../../shared/sharing/live-view-signalling';
import type { ViewerSignal } from '../../../contract';

export type PeerDeps = {
  iceServers: IceServer[];
  signal: (signal: ViewerSignal) => void;
  onCode: (code: string) => void;
  onMessage: (data: unknown) => void;
  onConnection: (state: RTCPeerConnectionState) => void;
  onFault: (reason: 'code_mismatch' | 'error') => void;
};
export type Peer = ReturnType<typeof createPeer>;

/** The hub takes only so many frames a minute. */
const GATHER_MS = 150;
/** Offers, answers and the wish for an offer get lost with a line that breaks. On a slow one they take their time. */
const TRY_AGAIN_MS = 20_000;

export function createPeer({ iceServers, signal, onCode, onMessage, onConnection, onFault }: PeerDeps) {
  // Until the PIN is proven, neither end learns where the other is.
  const connection = new RTCPeerConnection({ iceServers, iceTransportPolicy: 'relay', bundlePolicy: 'max-bundle' });
  const { track } = connection.addTransceiver('video', { direction: 'recvonly' }).receiver;
  const channels = {
    input: connection.createDataChannel('input'),
    move: connection.createDataChannel('move'),
  };
  const gathered: IceCandidate[] = [];
  const early: IceCandidate[] = [];
  let gathering: ReturnType<typeof setTimeout> | undefined;
  let nextTry: ReturnType<typeof setTimeout> | undefined;
  let seq = 0;
  let code: string | null = null;
  let isOffering = false;
  let isRestartDue = false;

  async function offer() {
    isRestartDue = isOffering;
    if (isOffering) return;
    isOffering = true;
    tryAgainLater();
    const restart = code !== null;
    const description = await connection.createOffer({ iceRestart: restart });
    await connection.setLocalDescription(description);
    signal({ op: 'offer', seq: ++seq, sdp: description.sdp!, restart });
  }

  function tryAgainLater() {
    clearTimeout(nextTry);
    nextTry = setTimeout(() => {
      if (!isOffering && connection.connectionState === 'connected') return;
      isOffering = false;
      offer().catch(fail);
    }, TRY_AGAIN_MS);
  }

  async function takeAnswer(sdp: string) {
    if (connection.signalingState !== 'have-local-offer') return;
    const own = extractSdpFingerprint(connection.localDescription!.sdp);
    const answered = await computeSas(extractSdpFingerprint(sdp), own);
    const pinned = extractSdpFingerprint(connection.remoteDescription?.sdp ?? sdp);
    if (!answered || pinned !== extractSdpFingerprint(sdp)) return onFault('code_mismatch');
    onCode((code = answered));
    await connection.setRemoteDescription({ type: 'answer', sdp });
    isOffering = false;
    addCandidates(early.splice(0));
    if (isRestartDue) await offer();
  }

  function addCandidates(candidates: IceCandidate[]) {
    if (isOffering) return void early.push(...candidates); // they may belong to the answer that is yet to come
    for (const candidate of candidates) connection.addIceCandidate(candidate).catch(() => {}); // of an earlier round
  }

  function sendGathered(end: boolean) {
    clearTimeout(gathering);
    gathering = undefined;
    signal({ op: 'candidates', seq: ++seq, candidates: gathered.splice(0), end });
  }

  connection.onicecandidate = ({ candidate }) => {
    if (candidate?.candidate) gathered.push({ ...candidate.toJSON(), candidate: candidate.candidate });
    if (!candidate || gathered.length === LIMITS.candidatesPerFrame) sendGathered(!candidate);
    else gathering ??= setTimeout(sendGathered, GATHER_MS, false);
  };
  connection.onconnectionstatechange = () => {
    if (connection.connectionState === 'failed') tryAgainLater();
    onConnection(connection.connectionState);
  };
  channels.input.onmessage = ({ data }) => onMessage(data);
  const fail = () => onFault('error');

  return Object.freeze({
    picture: new MediaStream([track]),
    /** The first offer, or a restart on the same connection. */
    offer: () => offer().catch(fail),
    takeAnswer: (sdp: string) => takeAnswer(sdp).catch(fail),
    addCandidates,
    /** Counts from the next restart on. */
    allowDirectPaths: () =>
      connection.setConfiguration({ ...connection.getConfiguration(), iceTransportPolicy: 'all' }),
    send(channel: keyof typeof channels, text: string) {
      if (channels[channel].readyState === 'open') channels[channel].send(text);
    },
    close() {
      clearTimeout(gathering);
      clearTimeout(nextTry);
      connection.close();
    },
  });
}
