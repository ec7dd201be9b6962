// Keeps a proven viewer up to date: the session's status, the services to choose from, what this PC can do, and when
// the session would end for want of use.
import { clipCodePoints } from '../../../../shared/base/cut-text';
import type { LiveViewDesktopMessage, LiveViewEncoderInfo } from '../../../../shared/sharing/live-view-desktop-message';
import { liveViewEffectiveRelayCapKbps, liveViewFloorEven } from '../../../../shared/sharing/live-view-geometry';
import { LIVE_VIEW_LIMITS, LIVE_VIEW_V2, LIVE_VIEW_V2_CAPS_MAX } from '../../../../shared/sharing/live-view-limits';
import { effectiveLiveViewMode, LIVE_VIEW_V2_VERSION } from '../../../../shared/sharing/live-view-vocabulary';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type Writes } from './session-record';
import type { TellViewer } from './viewer-channel';
import { inputPolicyFor, isLanDirectAllowed, serviceFactsFor } from './viewer-rights';

const NAME_MAX_CHARS = 512;
const SERVICES_MAX = 100;
const DIM_MAX = 16_384;

type Deps = Pick<LiveViewSessionDeps, 'policy' | 'team' | 'views' | 'now'>;

export function createViewerUpdates(
  deps: Deps,
  session: Writes<'idleWarnedAt'>,
  tell: TellViewer,
  encoders: () => readonly LiveViewEncoderInfo[],
) {
  const { policy, views, now } = deps;
  // One entry for each message type, holding what was last sent and when.
  const lastSent = new Map<string, { text: string; at: number }>();
  let knewWishes = false;

  // Each type is compared only with its own last message. One that comes too soon is neither sent
  // nor stored, so the next call after the gap sends what is true by then, not the older state.
  function tellIfChanged(message: LiveViewDesktopMessage, minGapMs = 0) {
    const text = JSON.stringify(message);
    const last = lastSent.get(message.t);
    // The distance is taken without its sign: if the clock is set back by an hour, the gap counts
    // as over instead of blocking the message for that hour.
    if (!isAuthorized(session) || (last && (last.text === text || Math.abs(now() - last.at) < minGapMs))) return;
    lastSent.set(message.t, { text, at: now() });
    tell(message);
  }

  function warnIdle() {
    // One warning for each idle spell: the session must clear idleWarnedAt before another can
    // come. The limit itself counts: with an idleMs of 600,000 the warning is due at exactly
    // 600,000.
    if (session.idleWarnedAt !== null || now() - session.lastViewerInputAt < session.idleMs) return;
    session.idleWarnedAt = now();
    // Sent past tellIfChanged, because a second warning reads the same as the first and would be
    // held back as unchanged.
    tell({ t: 'idle_warning', seconds: LIVE_VIEW_LIMITS.idleAskS });
  }

  function sendStatus() {
    const { account, videoPlan, inputPlan, sas } = session;
    // The status carries the sas, so there is none to send before it exists.
    if (sas === null) return;
    const size = views.viewSize(account);
    // The viewer knows no "none": that plan goes out as "neutral" with a null reason. A paused
    // picture always gives the hidden page as its reason.
    const pausedReason = videoPlan.kind === 'paused' ? 'viewer_hidden' : null;
    tellIfChanged({
      t: 'status',
      video: videoPlan.kind === 'none' ? 'neutral' : videoPlan.kind,
      reason: videoPlan.kind === 'neutral' ? videoPlan.reason : pausedReason,
      input: inputPlan.state,
      input_reason: inputPlan.reason,
      account,
      service: session.serviceType,
      service_name: clipCodePoints(policy.info(account)?.name ?? account, NAME_MAX_CHARS),
      mode: session.mode,
      view: { w: Math.round(size?.width ?? 0), h: Math.round(size?.height ?? 0) },
      sas,
      input_policy: inputPolicyFor(deps, session),
      switching: session.switchingSince !== null,
    });
  }

  function sendServices() {
    const items = policy.viewable().flatMap(({ id, type, name }) => {
      // The mode comes from what the viewer asked for and what the service permits to this viewer,
      // member rights included. A service without a mode is left out of the list, not shown as
      // locked.
      const mode = effectiveLiveViewMode(session.requestedMode, serviceFactsFor(deps, session.member, id).permission);
      return mode ? [{ account: id, service: type, name: clipCodePoints(name, NAME_MAX_CHARS), mode }] : [];
    });
    tellIfChanged({ t: 'services', items: items.slice(0, SERVICES_MAX) });
  }

  function sendCaps() {
    const physical = views.viewPhysical(session.account);
    // The physical size comes first; the plain view size stands in for it, then with a dpr of 1.
    const size = physical ?? views.viewSize(session.account);
    // A missing size becomes 0 before rounding. The cap comes last, so no side exceeds 16,384.
    const side = (pixels = 0) => Math.min(DIM_MAX, liveViewFloorEven(pixels));
    const caps: LiveViewDesktopMessage = {
      t: 'caps',
      v: LIVE_VIEW_V2_VERSION,
      source: { w: side(size?.width), h: side(size?.height), dpr: physical?.scale ?? 1 },
      max: LIVE_VIEW_V2_CAPS_MAX,
      gpu: policy.gpu(),
      encoders: [...encoders()],
      input_policy: inputPolicyFor(deps, session),
      lan_direct: isLanDirectAllowed(deps, session),
      relay_cap_kbps: liveViewEffectiveRelayCapKbps(session.prefs?.relay_cap_kbps),
    };
    // Those after the PIN knew nothing of the viewer's wishes, so these do not wait.
    const isFirstWithWishes = session.prefs !== null && !knewWishes;
    // Stays true once set, so only the first caps after the prefs skip the wait; later changes
    // keep the minimum gap again.
    knewWishes ||= isFirstWithWishes;
    tellIfChanged(caps, isFirstWithWishes ? 0 : LIVE_VIEW_V2.capsMinIntervalMs);
  }

  function follow() {
    // warnIdle sends without asking for a proven viewer, so the check has to stand here. The other
    // three are checked again in tellIfChanged, which lets sendStatus and sendCaps be called
    // alone.
    if (!isAuthorized(session)) return;
    warnIdle();
    sendStatus();
    sendServices();
    sendCaps();
  }

  return Object.freeze({
    sendStatus,
    sendCaps,
    follow,
    /** Also what has not changed. */
    sendAll() {
      // Forgets the times along with the texts, so the caps go out at once too, even within their
      // minimum gap.
      lastSent.clear();
      follow();
    },
  });
}
