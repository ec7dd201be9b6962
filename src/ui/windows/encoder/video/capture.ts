// One capture of a service's view: its track, and the limits that it is held to.
import { attemptAsync } from '../../../../shared/base/attempt';
import type { CaptureTarget } from '../../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import type { SendSample } from '../adaptation/send-sample';
import type { SessionContext } from '../session/session-context';
import { TOO_LATE, within } from '../waiting';
import { createConstraintGate, isSameBox } from './constraint-gate';

/** A tier's box is the very size that is wanted; the classic profile only sets maxima. */
export type CaptureWish = { box: CaptureTarget; isExact: boolean; contentHint: string };
export type Capture = ReturnType<typeof createCapture>;

const REQUEST_LIMIT_MS = 10_000;
/** Until then the statistics may still tell of the size before. */
const SIZE_SETTLES_MS = 1_500;

function constraintsOf({ w, h, fps }: CaptureTarget, isExact: boolean): MediaTrackConstraints {
  // For a box 1280 wide, the exact form asks for 1280 and allows no more, while the other form
  // accepts any width up to 1280.
  const side = (max: number) => (isExact ? { ideal: max, max } : { max });
  return { width: side(w), height: side(h), frameRate: { max: fps } };
}

function createCapture(session: SessionContext, track: MediaStreamTrack, first: CaptureWish, onResized: () => void) {
  const { timers } = session.env;
  let { isExact } = first;
  let applied = { box: first.box, at: timers.monotonicMs() };
  let reported: CaptureTarget | null = null;

  const gate = createConstraintGate(async (box) => {
    // `applyConstraints` resolves with undefined, so only the false of the failure handler counts
    // as a refusal.
    const isApplied =
      (await attemptAsync(
        () => track.applyConstraints(constraintsOf(box, isExact)),
        () => false,
      )) !== false;
    // A track that ended meanwhile is no error, but the box must not count as applied.
    if (track.readyState === 'ended') return false;
    if (!isApplied) {
      session.error('apply_constraints_failed');
      return false;
    }
    // The new time starts the settling period of `checkSize` again.
    applied = { box, at: timers.monotonicMs() };
    onResized();
    return true;
  }, timers);
  // The track was requested with this box, so the gate must know it; otherwise a first wish for
  // the same box would be applied again.
  gate.settled(first.box);
  track.contentHint = first.contentHint;

  return Object.freeze({
    track,
    follow(wish: CaptureWish) {
      // Set before the gate is asked, because the gate's callback reads `isExact` when it applies
      // a box.
      isExact = wish.isExact;
      track.contentHint = wish.contentHint;
      gate.request(wish.box);
    },
    /** Reports once for each box that the pictures have another size. */
    checkSize({ srcW, srcH, fpsSrc }: SendSample) {
      const { box, at } = applied;
      // Maxima alone cannot be missed by a smaller picture, and while a change is pending or
      // younger than 1500 ms the sample may still show the old size.
      if (!isExact || gate.pending() || timers.monotonicMs() - at < SIZE_SETTLES_MS) return;
      // The frame rate is set to 0 on both sides, so boxes that differ only in fps count as one
      // and are reported once.
      if (srcW === null || srcH === null || (fpsSrc ?? 0) < 1 || isSameBox({ ...box, fps: 0 }, reported)) return;
      if (Math.max(Math.abs(srcW - box.w), Math.abs(srcH - box.h)) <= LIVE_VIEW_V2.captureMismatchPx) return;
      reported = { ...box, fps: 0 };
      session.error('capture_mismatch');
    },
    stop() {
      // The gate goes first, so that no waiting retry touches the stopped track.
      gate.dispose();
      track.stop();
    },
  });
}

async function requestCaptureTrack({ env }: SessionContext, { box, isExact }: CaptureWish) {
  const stream = await env.getDisplayMedia({ video: constraintsOf(box, isExact), audio: false });
  const video = stream.getVideoTracks().find(({ readyState }) => readyState === 'live');
  // Tracks that nobody will use must be stopped, or they would keep capturing.
  for (const track of stream.getTracks()) if (track !== video) track.stop();
  // This name is not among the refusals that `requestCapture` knows, so it ends as
  // `capture_failed`.
  if (!video) throw new DOMException('no video track', 'NotFoundError');
  return video;
}

export async function requestCapture(
  session: SessionContext,
  wish: CaptureWish,
  onResized: () => void,
): Promise<Capture | 'capture_denied' | 'capture_failed'> {
  const request = requestCaptureTrack(session, wish);
  try {
    const track = await within(session.env.timers, REQUEST_LIMIT_MS, request);
    if (track !== TOO_LATE) return createCapture(session, track, wish, onResized);
    // The request cannot be cancelled. A track that still comes has no owner and is stopped here,
    // and the empty handler keeps a late failure from becoming an unhandled rejection.
    request.then(
      (late) => late.stop(),
      () => {},
    ); // the failure is told already
    return 'capture_failed';
  } catch (error) {
    return ['NotAllowedError', 'SecurityError'].includes((error as Error).name) ? 'capture_denied' : 'capture_failed';
  }
}
