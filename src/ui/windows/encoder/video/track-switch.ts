// What the video sender carries: nothing, the service's picture, or the neutral screen. The newest order wins.
import type { LiveViewNeutralReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { SessionContext } from '../session/session-context';
import { createChain, succeedsWithin } from '../waiting';
import { type Capture, type CaptureWish, requestCapture } from './capture';
import { neutralCanvasSize, type PictureSize } from './neutral-screen';
import { createTrackWatchdog } from './track-watchdog';

export type TrackSwitchDeps = {
  session: SessionContext;
  wish: () => CaptureWish;
  /** Lets a new capture wait a moment before it is sent; a newer order ends `overtaken`. */
  hold: (overtaken: Promise<void>) => Promise<void>;
  onAttached: () => void;
  onResized: () => void;
};

const REPLACE_LIMIT_MS = 400;

/**
 * Captures and neutral pictures both reach the sender through attachChain, one swap at a time.
 * Each order aborts the signal of the one before, and a capture whose order is aborted before its
 * attach step begins is stopped instead of sent.
 */
export function createTrackSwitch({ session, wish, hold, onAttached, onResized }: TrackSwitchDeps) {
  const { sid, env } = session;
  const neutral = env.createNeutral();
  const captureChain = createChain();
  // Apart from captureChain, so that showNeutral need not wait for a capture request that is still
  // open.
  const attachChain = createChain();
  const attach = (step: () => unknown) => attachChain(step, () => session.error('video_internal'));
  /** Also before the first offer, when there is no sender yet. */
  let videoTrack: MediaStreamTrack | null = null;
  let current: { capture: Capture; unwatch(): void } | null = null;
  // Kept after the capture has gone, so that the neutral picture can be drawn at its size.
  let lastSize: Partial<PictureSize> = {};
  let order = new AbortController();

  function nextOrder(): AbortSignal {
    order.abort();
    order = new AbortController();
    return order.signal;
  }

  const capturedSize = () => current?.capture.track.getSettings() ?? lastSize;

  function stopCapture() {
    lastSize = capturedSize();
    current?.unwatch();
    current?.capture.stop();
    current = null;
  }

  async function setSenderTrack(track: MediaStreamTrack | null): Promise<boolean> {
    // Without a sender the track is only noted, and fillSender puts it in place later. A
    // replacement that fails or takes longer than 400 ms gives false and leaves videoTrack as it
    // was.
    const sender = session.sender();
    if (sender && !(await succeedsWithin(env.timers, REPLACE_LIMIT_MS, sender.replaceTrack(track)))) return false;
    videoTrack = track;
    return true;
  }

  async function attachNeutral(reason: LiveViewNeutralReason) {
    if (session.isEnded()) return;
    stopCapture(); // first: whatever else fails, no more of the service leaves
    const track = neutral.show(reason, neutralCanvasSize(lastSize));
    if (track && (await setSenderTrack(track))) return neutral.refresh();
    // Reached when there is no neutral track or the swap to it failed: the sender is then emptied,
    // and the error tells the two cases apart.
    await setSenderTrack(null);
    session.error(track ? 'replace_track_failed' : 'neutral_unavailable');
  }

  async function attachCapture(capture: Capture, ticketId: string | null, signal: AbortSignal) {
    if (signal.aborted) return capture.stop();
    const isAttached = await setSenderTrack(capture.track);
    if (session.isEnded()) return capture.stop();
    // The old capture is stopped only after the swap, so that its pictures run on until the new
    // ones can take over.
    stopCapture();
    if (!isAttached) {
      capture.stop();
      session.error('replace_track_failed');
      return attachNeutral('service_error');
    }
    const onLost = (cause: 'ended' | 'muted') => {
      session.send('liveViewEnc:trackEnded', { sid, ticketId, cause });
      // By the time this step runs a newer capture may be in place, and that one must not be
      // covered. A muted track is only reported.
      if (cause === 'ended') attach(() => current?.capture === capture && attachNeutral('waking'));
    };
    current = { capture, unwatch: createTrackWatchdog(capture.track, onLost, env.timers) };
    neutral.stop();
    onAttached();
  }

  async function runCapture(ticketId: string | null, signal: AbortSignal) {
    if (signal.aborted) return;
    const overtaken = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));
    const capture = await requestCapture(session, wish(), onResized);
    // A string names the error. It is kept quiet when a newer order has come in the meantime.
    if (typeof capture === 'string') return signal.aborted ? undefined : session.error(capture);
    await hold(overtaken);
    // Request and hold take time, so the wish is read again before the capture is sent. An aborted
    // capture still goes on to attachCapture, which stops it.
    if (!signal.aborted) capture.follow(wish());
    await attach(() => attachCapture(capture, ticketId, signal));
  }

  return Object.freeze({
    capturedSize,
    /** The capture whose pictures the sender carries. */
    capture: () => current?.capture ?? null,
    captureView(ticketId: string | null) {
      const signal = nextOrder();
      captureChain(
        () => runCapture(ticketId, signal),
        () => session.error('capture_failed'),
      );
    },
    showNeutral(reason: LiveViewNeutralReason) {
      // The signal is dropped: the call is made to abort a capture still on its way.
      nextOrder();
      attach(() => attachNeutral(reason));
    },
    /** An offer has brought a sender. */
    fillSender: () => attach(async () => (await setSenderTrack(videoTrack)) || session.error('replace_track_failed')),
    stop() {
      order.abort();
      stopCapture();
      neutral.stop();
      setSenderTrack(null);
    },
  });
}
