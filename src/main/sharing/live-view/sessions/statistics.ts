// What the encoder measures of a session: for the viewer, the status and the history.
import type { CaptureTarget, EncoderReports } from '../../../../shared/sharing/live-view-encoder-messages';
import type { LiveViewSize } from '../../../../shared/sharing/live-view-geometry';
import {
  LIVE_VIEW_V2_VERSION,
  type LiveViewCodec,
  type LiveViewPairKind,
  liveViewPairKind,
} from '../../../../shared/sharing/live-view-vocabulary';
import { isAuthorized, type SessionFacts } from './session-record';
import type { TellViewer } from './viewer-channel';

const MISMATCHES_MAX = 10_000;

type Report = EncoderReports['liveViewEnc:stats'];
/**
 * No size counts as 0, so the first real capture beats an empty maxCapture.
 */
const area = (size: LiveViewSize | null) => (size ? size.w * size.h : 0);
const toTenth = (value: number) => Math.round(value * 10) / 10;

export type Statistics = ReturnType<typeof createStatistics>;

/**
 * Takes in one report after another and keeps the latest values beside running sums. Current
 * values come from the last reports, the summary from the sums, so it can be asked for at any
 * moment.
 */
export function createStatistics(session: SessionFacts, tell: TellViewer) {
  let codec: LiveViewCodec | null = null;
  let capture: CaptureTarget | null = null;
  let hw: boolean | null = null;
  let pair: LiveViewPairKind | null = null;
  let maxCapture: LiveViewSize | null = null;
  let mismatches = 0;
  const sums = { count: 0, fps: 0, kbps: 0 };

  // A kind named in the report wins. Without one, a null path says nothing new and the last kind
  // stays; a relay path is enough to say "relay"; for another path the kind is unknown, and the
  // old one is dropped rather than kept wrongly.
  function pairOf({ pairKind, v2, path }: Report) {
    const told = pairKind ?? liveViewPairKind(v2?.pair);
    if (told || path === null) return told ?? pair;
    return path === 'relay' ? 'relay' : null;
  }

  function tellViewer({ fps, kbps, path, relayProto, rttMs, limitation, v2, codec: used }: Report) {
    const classic = {
      t: 'stats',
      fps: toTenth(fps),
      kbps: Math.round(kbps),
      codec: used,
      path,
      relay_proto: relayProto,
      rtt_ms: rttMs,
      limitation,
    } as const;
    const isExpected = session.prefs !== null && session.features.includes('stats2');
    // The longer form goes only to a viewer that has sent prefs and listed stats2. Its fields come
    // last, so a v2 field replaces a classic one of the same name.
    tell(v2 && isExpected ? { ...classic, v: LIVE_VIEW_V2_VERSION, ...v2 } : classic);
  }

  return Object.freeze({
    /** `isOfService`: the pictures showed the service, not the neutral screen or a pause. */
    note(report: Report, isOfService: boolean) {
      const { v2, fps, kbps } = report;
      const [w, h] = v2 ? [v2.w, v2.h] : [report.frameWidth, report.frameHeight];
      // A width or height of 0 means that there is no capture, not an empty one.
      capture = w && h ? { w, h, fps: Math.round(fps) } : null;
      // A report without a codec keeps the last one known; hw likewise stays as it was when v2 is
      // missing.
      codec = report.codec ?? codec;
      pair = pairOf(report);
      if (v2) hw = v2.enc.hw;
      // Only pictures of the service enter the averages and the largest size. Each report weighs
      // the same: 30 and 15 fps give 22.5, however long each lasted.
      if (isOfService) {
        sums.count++;
        sums.fps += fps;
        sums.kbps += kbps;
        // Compared by area: 1920 x 1080 (2,073,600) replaces 1280 x 720 (921,600), and a later
        // return to the smaller size changes nothing. Equal areas keep the earlier one.
        if (capture && area(capture) > area(maxCapture)) maxCapture = { w: capture.w, h: capture.h };
      }
      // The sums above grow without this condition; only the message to the viewer needs a proven
      // one.
      if (isAuthorized(session)) tellViewer(report);
    },
    noteMismatch() {
      mismatches = Math.min(MISMATCHES_MAX, mismatches + 1);
    },
    current: () => ({ capture, codec, hw, pair }),
    // Averages are null, not 0, if no report showed the service, which also avoids a division by
    // zero.
    summary: () => ({
      codec,
      maxCapture,
      avgFps: sums.count > 0 ? toTenth(sums.fps / sums.count) : null,
      avgKbps: sums.count > 0 ? Math.round(sums.kbps / sums.count) : null,
      codecHw: hw,
      pair,
      ...(mismatches > 0 && { captureMismatch: mismatches }),
    }),
  });
}
