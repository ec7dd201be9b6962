// Sorts out the screen captures that are certain to be refused, and hands the others to the screen-share feature.
import type { CaptureQuestion, PermissionQuestion } from '../../../../host/api';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { createRateGate } from '../../../base/limits/rate-gate';
import { serviceNameOf } from '../service-name';
import type { RemoteUse } from '../service-use';
import type { ViewsDeps } from '../views-deps';
import { type CaptureRefusal, decideDisplayCapture, type ShareFacts } from './capture-decisions';
import { type CaptureContext, type CaptureFacts, resolveRequestFrame } from './capture-facts';
import { captureText } from './capture-texts';

const REMOTE_SHARE_NOTICE_MS = 3_000;

export type CaptureRequests = ReturnType<typeof createCaptureRequests>;
export type CaptureRequestsDeps = {
  application: Pick<ViewsDeps, 'screenShare' | 'registry' | 'getDefinition' | 'notifyUser' | 'lang' | 'log' | 'now'>;
  captureFacts: Pick<CaptureFacts, 'captureContext'>;
  remote: Pick<RemoteUse, 'notice'>;
};

/**
 * As much of a question as is needed to find the frame behind it.
 */
type Asker = Pick<PermissionQuestion, 'page' | 'frame' | 'isMainFrame' | 'requestingUrl'>;

export function createCaptureRequests({ application, captureFacts, remote }: CaptureRequestsDeps) {
  // screenShare stays a function and is called at each use, because it may have no feature to
  // give.
  const { screenShare, log, now } = application;
  const quietLog = createQuietLog(log, now);
  const notices = createRateGate(REMOTE_SHARE_NOTICE_MS);

  function contextOf(id: string, { page, frame, isMainFrame, requestingUrl }: Asker): CaptureContext | null {
    // Found by address only as a fallback: a frame that the question itself names wins below. The
    // main frame of a destroyed page is not read.
    const found = page && !page.isDestroyed ? resolveRequestFrame(page.mainFrame, isMainFrame, requestingUrl) : null;
    const context = captureFacts.captureContext(page, frame ?? found, requestingUrl);
    // The page may belong to another service than the one asked about; its context is then
    // dropped, and the request ends as 'frame'.
    return context?.instanceId === id ? context : null;
  }

  /** The feature's own facts come later; here only its switch counts. */
  function shareFacts(): ShareFacts {
    // Stays false when the feature is missing or its status throws, which the decision turns into
    // 'disabled'.
    let isEnabled = false;
    try {
      isEnabled = screenShare()?.status().enabled === true;
    } catch {
      // unreadable: off
    }
    // These neutral values keep the picker and violation rules from applying at this stage.
    return {
      settingEnabled: isEnabled,
      isServerOff: false,
      isPickerOpen: false,
      requestsLastMinute: 0,
      violationBlocked: false,
    };
  }

  /** Nobody shares while the service is used from afar. Whoever has clicked here is told so, too. */
  function tellOfRemoteUse({ instanceId: id, facts }: CaptureContext) {
    // The two notices use separate keys, so telling the viewer does not use up the turn of the
    // person here.
    if (notices.allow(`viewer:${id}`, now())) remote.notice(id, 'screen_share_local_only');
    // Asks the decision again as if nobody were remote. Both facts must be cleared, as a newer
    // remote input alone would still end in 'no_activation'. Without a recent local gesture that
    // refusal remains, and nobody here is told.
    const alone = { ...facts, isRemoteControlled: false, lastInputRemote: false };
    // The decision stands before the gate, so a request that would fail anyway does not use up the
    // local notice.
    if (decideDisplayCapture(alone, shareFacts()) || !notices.allow(`here:${id}`, now())) return;
    const service = serviceNameOf(id, application);
    application.notifyUser({ kind: 'info', message: captureText(application.lang(), 'remoteControl', { service }) });
  }

  // Answers false so that callers can log and refuse in one return. Service and reason form the
  // log key; the frame kind is only detail.
  function refuse(id: string, reason: CaptureRefusal | 'unavailable' | 'frame', frameKind?: string): false {
    const message = 'izin media tanpa kamera/mikrofon (tangkap layar) ditolak';
    quietLog.debug(`${id}:${reason}`, message, { id, reason, frameKind });
    return false;
  }

  return Object.freeze({
    async request(id: string, question: PermissionQuestion): Promise<boolean> {
      // Kept for the whole request, so the feature that was checked is also the one that receives
      // the context.
      const feature = screenShare();
      if (!feature) return refuse(id, 'unavailable');
      const context = contextOf(id, question);
      if (!context) return refuse(id, 'frame');
      // The first matching rule wins. With the app locked and the service controlled from afar the
      // answer is 'locked', and no remote notice goes out.
      const refusal = decideDisplayCapture(context.facts, shareFacts());
      if (refusal) {
        if (refusal === 'remote_control') tellOfRemoteUse(context);
        return refuse(id, refusal, context.frameKind);
      }
      log.info('permintaan berbagi layar diteruskan ke pemilih', { id, frameKind: context.frameKind });
      return feature.handlePermissionRequest(context);
    },

    /** The capture itself, after its permission. */
    async capture(id: string, question: CaptureQuestion) {
      try {
        // The await has to stay inside the try: a bare returned promise would reject past the
        // catch. A missing feature and an undefined answer both become null.
        return (await screenShare()?.handleDisplayMediaRequest(id, question)) ?? null;
      } catch (error) {
        log.error('penangan display media gagal; tanpa tangkapan', { id, err: error });
        return null;
      }
    },
  });
}
