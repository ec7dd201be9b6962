// Answers the viewer's offers and takes its candidates, strictly in the order of their arrival.
import * as v from 'valibot';
import { attemptAsync } from '../../../../shared/base/attempt';
import { stripSdpCandidateLines } from '../../../../shared/sharing/live-view-address-filters';
import { type IceCandidate, SdpSchema } from '../../../../shared/sharing/live-view-signalling';
import { applyCodecPreferences, type CodecPlan, classicCodecPlan, v2CodecPlan } from '../codecs/codec-plan';
import { dropUnlistedPayloadLines, editOfferBitrates, parseOfferVideoSection } from '../codecs/viewer-offer';
import type { SessionVideo } from '../video/session-video';
import { createChain } from '../waiting';
import type { SessionContext } from './session-context';

/**
 * Takes an offer through cleaning, the remote description, a video transceiver with its codec
 * plan, and the answer, and feeds the viewer's candidates to the peer connection. Offers,
 * candidates and configuration changes share one chain, so no candidate is added in the middle of
 * a negotiation. Candidates that come too soon wait in `early` until an answer has been sent. The
 * chosen transceiver and the last plan are kept between offers and can be read through the
 * returned object.
 */
export type SignallingDeps = {
  session: SessionContext;
  pc: RTCPeerConnection;
  video: Pick<SessionVideo, 'fastStartKbps' | 'answerOrder' | 'fillSender'>;
  allowV2: boolean;
  onAnswered: () => void;
};

const MAX_EARLY_CANDIDATES = 256;

export function createSignalling({ session, pc, video, allowV2, onAnswered }: SignallingDeps) {
  const { sid, env, error } = session;
  const chain = createChain();
  /** Null once an offer is applied. */
  let early: IceCandidate[] | null = [];
  let transceiver: RTCRtpTransceiver | undefined;
  let lastPlan: CodecPlan | null = null;

  async function addCandidates(candidates: readonly IceCandidate[]) {
    if (early) {
      // The oldest candidates win: with 250 held and 10 more arriving, the error is told and only
      // the first 6 of the new ones are kept.
      if (early.length + candidates.length > MAX_EARLY_CANDIDATES) error('candidate_overflow');
      early = [...early, ...candidates].slice(0, MAX_EARLY_CANDIDATES);
      return;
    }
    // An empty candidate string only marks the end of the viewer's list. One that is refused is
    // reported, and the loop goes on with the rest.
    for (const entry of candidates.filter(({ candidate }) => candidate !== '')) {
      await pc.addIceCandidate(entry).catch(() => error('add_candidate_failed'));
    }
  }

  /** One section sends video; whatever else the viewer asks for stays silent. */
  async function prepareVideo(offer: string) {
    const { mid = null, codecs = [] } = parseOfferVideoSection(offer) ?? {};
    // Setting the direction of a stopped transceiver throws, so these are left out before the loop
    // below.
    const running = pc
      .getTransceivers()
      .filter(({ direction, currentDirection }) => direction !== 'stopped' && currentDirection !== 'stopped');
    const videos = running.filter(({ receiver }) => receiver.track.kind === 'video');
    // The transceiver of an earlier offer comes first, so that a new offer keeps the same sender.
    // Next comes the one with the offer's own mid, then any video one.
    transceiver =
      videos.find((known) => known === transceiver) ?? videos.find((known) => known.mid === mid) ?? videos[0];
    for (const known of running) known.direction = known === transceiver ? 'sendonly' : 'inactive';
    if (!transceiver) return error('offer_without_video');
    await video.fillSender();
    lastPlan = allowV2
      ? v2CodecPlan(codecs, env.sendCodecs(), video.answerOrder())
      : classicCodecPlan(codecs, env.sendCodecs());
    // Must come before `createAnswer`, which lists the codecs in the preferred order.
    const isTaken = applyCodecPreferences(transceiver, lastPlan);
    if (lastPlan.fallback) error('codec_mismatch');
    else if (!isTaken) error('codec_preferences_rejected');
  }

  async function answer(given: string) {
    const cleaned = dropUnlistedPayloadLines(given);
    const offer = allowV2 ? editOfferBitrates(cleaned, video.fastStartKbps()) : cleaned;
    // `setRemoteDescription` resolves with undefined, so only an explicit false means that it
    // failed.
    const isSet =
      (await attemptAsync(
        () => pc.setRemoteDescription({ type: 'offer', sdp: offer }),
        () => false,
      )) !== false;
    if (!isSet || session.isEnded()) return error('set_remote_failed');
    await prepareVideo(offer);
    await pc.setLocalDescription(await pc.createAnswer());
    const { sdp } = stripSdpCandidateLines(pc.localDescription?.sdp ?? '');
    if (!v.is(SdpSchema, sdp)) return error('answer_invalid');
    session.send('liveViewEnc:answer', { sid, sdp });
    // `early` becomes null before the held candidates are added; otherwise `addCandidates` would
    // put them straight back into the list. On later offers there is nothing held.
    const held = early ?? [];
    early = null;
    await addCandidates(held);
    if (!session.isEnded()) onAnswered();
  }

  return Object.freeze({
    sender: () => transceiver?.sender ?? null,
    lastPlan: () => lastPlan,
    offer: (sdp: string) =>
      void chain(
        () => answer(sdp),
        () => error('negotiation_failed'),
      ),
    candidates: (candidates: readonly IceCandidate[]) =>
      void chain(
        () => addCandidates(candidates),
        () => error('add_candidate_failed'),
      ),
    // `setConfiguration` replaces the whole configuration, so the present values are spread first
    // and a partial change keeps the rest.
    setConfiguration: (change: RTCConfiguration) =>
      void chain(
        () => pc.setConfiguration({ ...pc.getConfiguration(), ...change }),
        () => error('set_configuration_failed'),
      ),
  });
}
