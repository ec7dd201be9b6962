// What the encoder page takes from the browser, in one record that a test can replace.
import type { NeutralScreen } from './video/neutral-screen';

export type CancelTimer = () => void;
export type PageTimers = {
  monotonicMs(): number;
  after(delayMs: number, run: () => void): CancelTimer;
  every(periodMs: number, run: () => void): CancelTimer;
};
export type EncodingQuery = (query: MediaEncodingConfiguration) => Promise<MediaCapabilitiesInfo>;

export type EncoderEnvironment = {
  createPeerConnection(configuration: RTCConfiguration): RTCPeerConnection;
  /** Shows the one view that the current ticket grants. */
  getDisplayMedia(constraints: DisplayMediaStreamOptions): Promise<MediaStream>;
  sendCodecs(): readonly RTCRtpCodec[];
  createNeutral(): NeutralScreen;
  encodingInfo: EncodingQuery | null;
  timers: PageTimers;
};
