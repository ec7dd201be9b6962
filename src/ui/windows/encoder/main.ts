// The start of the page that encodes the pictures of live view. Nobody sees it.
import type { EncoderBridge } from '../../../shared/sharing/live-view-encoder-messages';
import type { PageTimers } from './environment';
import { createEncoderRouter } from './router';
import { createNeutralScreen } from './video/neutral-screen';

const timers: PageTimers = {
  monotonicMs: () => performance.now(),
  after(delayMs, run) {
    const timer = setTimeout(run, delayMs);
    return () => clearTimeout(timer);
  },
  every(periodMs, run) {
    const timer = setInterval(run, periodMs);
    return () => clearInterval(timer);
  },
};

function startEncoderPage(bridge: EncoderBridge) {
  if (typeof RTCPeerConnection !== 'function')
    return bridge.send('liveViewEnc:error', { sid: null, code: 'webrtc_unavailable' });
  const lang = /^id\b/i.test(navigator.language) ? 'id' : 'en';
  const router = createEncoderRouter(bridge, {
    timers,
    createPeerConnection: (configuration) => new RTCPeerConnection(configuration),
    getDisplayMedia: (constraints) => navigator.mediaDevices.getDisplayMedia(constraints),
    sendCodecs: () => RTCRtpSender.getCapabilities('video')?.codecs ?? [],
    createNeutral: () => createNeutralScreen({ timers, lang }),
    encodingInfo: (query) => navigator.mediaCapabilities.encodingInfo(query),
  });
  router.start();
  addEventListener('pagehide', router.stop, { once: true });
}

const { hvLiveViewEnc } = globalThis as { hvLiveViewEnc?: EncoderBridge };
if (hvLiveViewEnc) startEncoderPage(hvLiveViewEnc);
