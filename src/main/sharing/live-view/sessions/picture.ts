// Has the encoder show what the session's plan says: the service's page at the right size, or the neutral screen.
import type { CaptureTarget } from '../../../../shared/sharing/live-view-encoder-messages';
import { liveViewCaptureTarget, liveViewTargetFps } from '../../../../shared/sharing/live-view-geometry';
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewNeutralReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { LiveViewSessionDeps } from './session-deps';
import type { SessionFacts } from './session-record';

/**
 * Compares the session's video plan with what the encoder was last told, kept in applied, and
 * sends only the difference. follow does this each time it is called: first the pause, then a
 * neutral screen or a capture, then the wanted size and rate. Each capture gets a ticket, and
 * showing neutral or resetting revokes the session's tickets. A lost capture is tried once more by
 * a later follow; a second loss within the window sets captureHold, which hasFailed reports until
 * it expires or the page changes.
 */
const RECAPTURE_WINDOW_MS = 30_000;

type Applied = { kind: 'none' } | { kind: 'neutral'; reason: LiveViewNeutralReason } | { kind: 'live'; pageId: number };

type Deps = Pick<LiveViewSessionDeps, 'encoder' | 'tickets' | 'views' | 'policy' | 'now' | 'log'>;

export function createPicture({ encoder, tickets, views, policy, now, log }: Deps, session: SessionFacts) {
  const { sid } = session;
  let applied: Applied = { kind: 'none' };
  let isPaused = false;
  // Minus infinity makes the first loss fall outside the window, so it is always followed by
  // another try.
  let recapturedAt = -Infinity;
  /** A page whose capture was lost twice is left alone for a while. */
  let captureHold: { until: number; pageId: number | null } | null = null;
  // The target last sent, as JSON for comparison, and when it was sent.
  let lastTarget = { key: '', at: -Infinity };

  const pageId = () => views.pageId(session.account);
  // A service whose page was replaced counts as not captured, because the ids differ; capture then
  // starts on the new page.
  const isCaptured = () => applied.kind === 'live' && applied.pageId === pageId();

  /** The classic profile has none: there the encoder chooses the size. */
  function targetFor(): CaptureTarget | null {
    const { account, prefs, viewport } = session;
    const size = views.viewSize(account);
    if (!size || !prefs || prefs.quality === 'klasik' || session.profileMax !== 'v2' || policy.options().compat)
      return null;
    const view = { ...size, scale: views.viewPhysical(account)?.scale ?? 1 };
    const target = liveViewCaptureTarget({ view, viewport, zoom: prefs.zoom, fit: prefs.fit });
    return target && { ...target.request, fps: liveViewTargetFps(prefs.quality, prefs.max_fps) };
  }

  function showNeutral(reason: LiveViewNeutralReason) {
    if (applied.kind === 'neutral' && applied.reason === reason) return;
    applied = { kind: 'neutral', reason };
    tickets.revoke(sid);
    encoder.send('liveViewEnc:neutral', { sid, reason });
  }

  function capture() {
    const id = pageId();
    // Without a page nothing is recorded, so a later follow tries again.
    if (id === null || isCaptured()) return;
    applied = { kind: 'live', pageId: id };
    const target = targetFor();
    // Without a target only the key is cleared. The time stays, so the minimum gap still counts
    // from the last target that was sent.
    lastTarget = target ? { key: JSON.stringify(target), at: now() } : { ...lastTarget, key: '' };
    const ticketId = tickets.issue(sid, session.account).id;
    encoder.send('liveViewEnc:capture', { sid, ticketId, ...(target && { target }) });
  }

  /** A change that comes too soon waits for a later turn. */
  function sendTarget() {
    if (applied.kind !== 'live') return;
    const target = targetFor();
    const key = target ? JSON.stringify(target) : '';
    // Forgetting the key lets the same target count as a change when it comes back.
    if (!target) lastTarget.key = key;
    // The absolute difference matters when the clock is set back: an hour back gives 3,600,000
    // instead of a negative number, which would hold targets up for that hour.
    if (!target || key === lastTarget.key || Math.abs(now() - lastTarget.at) < LIVE_VIEW_V2.applyConstraintsMinMs)
      return;
    lastTarget = { key, at: now() };
    encoder.send('liveViewEnc:target', { sid, ...target });
  }

  return Object.freeze({
    isCaptured,
    isRunning: () => applied.kind === 'live' && !isPaused,
    hasFailed() {
      // The hold belongs to one page, so a new page may be captured at once.
      if (captureHold && (now() >= captureHold.until || captureHold.pageId !== pageId())) captureHold = null;
      return captureHold !== null;
    },

    follow() {
      const plan = session.videoPlan;
      // The encoder hears of a pause only when it begins or ends, however often follow runs.
      if (isPaused !== (plan.kind === 'paused')) {
        isPaused = !isPaused;
        encoder.send('liveViewEnc:pause', { sid, paused: isPaused });
      }
      if (plan.kind === 'neutral') showNeutral(plan.reason);
      else if (plan.kind !== 'none') capture();
      // Right after a capture this sends nothing, since capture has just stored the same key.
      sendTarget();
    },

    onCaptureLost(cause: 'ended' | 'muted') {
      if (applied.kind !== 'live') return;
      log.info('tangkapan layanan berhenti', { sid, cause });
      // With losses at 0 s and 20 s, the first is retried and the second holds the page until 50
      // s. Had the second come at 31 s, it would have been retried as well.
      if (now() - recapturedAt < RECAPTURE_WINDOW_MS) {
        captureHold = { until: now() + RECAPTURE_WINDOW_MS, pageId: pageId() };
        showNeutral('service_error');
      } else {
        recapturedAt = now();
        // Only the record is cleared here; the next follow sees that nothing is captured and
        // issues a new ticket.
        applied = { kind: 'none' };
        if (cause === 'ended' && pageId() === null) views.wake(session.account);
      }
    },

    /** For another service. */
    reset() {
      // isPaused stays as it is, because it mirrors what the encoder was last told.
      applied = { kind: 'none' };
      recapturedAt = -Infinity;
      captureHold = null;
      tickets.revoke(sid);
    },
  });
}
