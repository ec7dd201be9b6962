// Carries offers, answers and candidates between the hub and the encoder, and holds both ends to their first keys.
import {
  hubCandidates,
  normalizeSdpDefaultAddresses,
  stripSdpCandidateLines,
} from '../../../../shared/sharing/live-view-address-filters';
import type { EncoderReports } from '../../../../shared/sharing/live-view-encoder-messages';
import type { LiveViewHubFrame } from '../../../../shared/sharing/live-view-frames';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { extractSdpFingerprint } from '../../../../shared/sharing/live-view-session-code';
import { isLiveViewHostIpCandidate, liveViewSdpIceUfrag } from '../../../../shared/sharing/live-view-signalling';
import type { HubReports } from './hub-reports';
import { inBatches, type LanCandidates } from './lan-candidates';
import type { LiveViewSessionDeps } from './session-deps';
import type { Writes } from './session-record';

/**
 * Passes the viewer's offers and remote candidates on to the encoder, and the encoder's answers
 * and local candidates on to the hub. Every description must first get through holdsFingerprint,
 * which keeps the first DTLS fingerprint of each side; a different one later calls onBroken, and
 * that description goes no further. Once both fingerprints are known, an answer leads to the
 * session code in session.sas. Host candidates also go to lan, which takes them only after an
 * answer has set its generation.
 */
const SEQ_MEMORY = 4_096;

type Deps = Pick<LiveViewSessionDeps, 'encoder' | 'computeSas' | 'log'>;
type Parts = {
  hub: Pick<HubReports, 'send'>;
  lan: Pick<LanCandidates, 'setGeneration' | 'add'>;
  onSessionCode: () => void;
  /** Nobody can be sure any more who is at the other end. */
  onBroken: () => void;
};

export function createNegotiation(
  { encoder, computeSas, log }: Deps,
  session: Writes<'sas'>,
  { hub, lan, onSessionCode, onBroken }: Parts,
) {
  const { sid } = session;
  const seqSeen = new Set<number>();
  const fingerprints: Record<'desktop' | 'viewer', string | null> = { desktop: null, viewer: null };

  /** Frames may come twice, and in any order. */
  function isNew(seq: number): boolean {
    if (seqSeen.has(seq)) return false;
    // The smallest number is forgotten, not the one that came first. With 1 to 4,096 remembered,
    // 4,097 pushes out 1, and a frame numbered 1 would then count as new.
    if (seqSeen.add(seq).size > SEQ_MEMORY) seqSeen.delete(Math.min(...seqSeen));
    return true;
  }

  /** False: somebody else has taken that side's place, and the session has ended. */
  function holdsFingerprint(side: 'desktop' | 'viewer', sdp: string): boolean {
    const fingerprint = extractSdpFingerprint(sdp);
    // Only the first fingerprint is stored; an ICE restart must bring the same one again.
    fingerprints[side] ??= fingerprint;
    if (fingerprints[side] === fingerprint) return true;
    log.warn(`sidik DTLS ${side} berubah di tengah sesi`, { sid });
    onBroken();
    return false;
  }

  async function workOutCode() {
    const { desktop, viewer } = fingerprints;
    // An answer after a restart comes here too, and a code that exists is kept.
    if (session.sas !== null || desktop === null || viewer === null) return;
    // A rejection becomes null, so both ways of failing take the same path below.
    const sas = await computeSas(desktop, viewer).catch(() => null);
    // The session may have ended during the wait, or a second answer's run may have set the code
    // first, so both are checked again before anything is written or reported.
    if (session.ended || session.sas !== null) return;
    if (sas === null) {
      log.warn('kode sesi (SAS) tidak bisa dihitung', { sid });
      return onBroken();
    }
    session.sas = sas;
    onSessionCode();
  }

  return Object.freeze({
    onOffer({ seq, sdp, restart }: Extract<LiveViewHubFrame, { op: 'offer' }>) {
      if (!isNew(seq) || !holdsFingerprint('viewer', sdp)) return;
      log.debug('offer viewer diteruskan ke encoder', { sid, seq, restart });
      encoder.send('liveViewEnc:offer', { sid, seq, sdp, restart });
    },

    onRemoteCandidates({ seq, candidates, end }: Extract<LiveViewHubFrame, { op: 'candidates' }>) {
      if (isNew(seq)) encoder.send('liveViewEnc:candidates', { sid, candidates, end });
    },

    onAnswer({ sdp }: EncoderReports['liveViewEnc:answer']) {
      if (!holdsFingerprint('desktop', sdp)) return;
      // This comes before any host candidate can be kept, since lan drops them while it has no
      // generation.
      lan.setGeneration(liveViewSdpIceUfrag(sdp));
      const { sdp: stripped, removed } = stripSdpCandidateLines(sdp);
      if (removed > 0) log.warn('answer encoder memuat baris kandidat; dibuang sebelum ke hub', { sid, removed });
      // Candidates reach the hub only through onLocalCandidates, where hubCandidates filters them;
      // the answer itself goes without its candidate lines.
      hub.send({ op: 'answer', sdp: normalizeSdpDefaultAddresses(stripped).sdp });
      // Not awaited, so the answer does not wait for the code.
      void workOutCode();
    },

    onLocalCandidates({ candidates, end }: EncoderReports['liveViewEnc:candidates']) {
      const hosts = candidates.filter(({ candidate }) => isLiveViewHostIpCandidate(candidate));
      const kept = hubCandidates(candidates);
      log.debug('kandidat desktop', { sid, n: candidates.length, kept: kept.length, host: hosts.length, end });
      lan.add(hosts);
      // The end of gathering must reach the hub even if the filter kept nothing: zero kept with
      // end gives one empty batch, zero kept without end gives no frame.
      const batches = kept.length === 0 && end ? [[]] : inBatches(kept, LIVE_VIEW_LIMITS.candidatesPerFrame);
      // Only the last batch may carry end, or the hub would hear of the end while candidates are
      // still to come. Three batches with end set go out as false, false, true.
      for (const batch of batches)
        hub.send({ op: 'candidates', candidates: batch, end: end && batch === batches.at(-1) });
    },
  });
}
