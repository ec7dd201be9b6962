// Sorts out the screen captures that are certain to be refused, and hands the others to the screen-share feature.
import type { CaptureQuestion, PermissionQuestion } from '../../../../host/api';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { createRateGate } from '../../../base/limits/rate-gate';
import type { RemoteUse } from '../service-use';
import type { ViewsDeps } from '../views-deps';
import { type CaptureRefusal, decideDisplayCapture, type ShareFacts } from './capture-decisions';
import { type CaptureContext, type CaptureFacts, resolveRequestFrame } from './capture-facts';

const REMOTE_SHARE_NOTICE_MS = 3_000;

export type CaptureRequests = ReturnType<typeof createCaptureRequests>;
export type CaptureRequestsDeps = {
  application: Pick<ViewsDeps, 'screenShare' | 'log' | 'now'>;
  captureFacts: Pick<CaptureFacts, 'captureContext'>;
  remote: Pick<RemoteUse, 'notice'>;
};

type Asker = Pick<PermissionQuestion, 'page' | 'frame' | 'isMainFrame' | 'requestingUrl'>;

export function createCaptureRequests({ application, captureFacts, remote }: CaptureRequestsDeps) {
  const { screenShare, log, now } = application;
  const quietLog = createQuietLog(log, now);
  const viewerNotices = createRateGate(REMOTE_SHARE_NOTICE_MS);

  function contextOf(id: string, { page, frame, isMainFrame, requestingUrl }: Asker): CaptureContext | null {
    const found = page && !page.isDestroyed ? resolveRequestFrame(page.mainFrame, isMainFrame, requestingUrl) : null;
    const context = captureFacts.captureContext(page, frame ?? found, requestingUrl);
    return context?.instanceId === id ? context : null;
  }

  /** The feature's own facts come later; here only its switch counts. */
  function shareFacts(): ShareFacts {
    let isEnabled = false;
    try {
      isEnabled = screenShare()?.status().enabled === true;
    } catch {
      // unreadable: off
    }
    return {
      settingEnabled: isEnabled,
      isServerOff: false,
      isPickerOpen: false,
      requestsLastMinute: 0,
      violationBlocked: false,
    };
  }

  function refuse(id: string, reason: CaptureRefusal | 'unavailable' | 'frame', frameKind?: string): false {
    const message = 'izin media tanpa kamera/mikrofon (tangkap layar) ditolak';
    quietLog.debug(`${id}:${reason}`, message, { id, reason, frameKind });
    return false;
  }

  return Object.freeze({
    async request(id: string, question: PermissionQuestion): Promise<boolean> {
      const feature = screenShare();
      if (!feature) return refuse(id, 'unavailable');
      const context = contextOf(id, question);
      if (!context) return refuse(id, 'frame');
      const refusal = decideDisplayCapture(context.facts, shareFacts());
      if (refusal) {
        if (refusal === 'remote_control' && viewerNotices.allow(id, now()))
          remote.notice(id, 'screen_share_local_only');
        return refuse(id, refusal, context.frameKind);
      }
      log.info('permintaan berbagi layar diteruskan ke pemilih', { id, frameKind: context.frameKind });
      return feature.handlePermissionRequest(context);
    },

    /** The capture itself, after its permission. */
    async capture(id: string, question: CaptureQuestion) {
      try {
        return (await screenShare()?.handleDisplayMediaRequest(id, question)) ?? null;
      } catch (error) {
        log.error('penangan display media gagal; tanpa tangkapan', { id, err: error });
        return null;
      }
    },
  });
}
