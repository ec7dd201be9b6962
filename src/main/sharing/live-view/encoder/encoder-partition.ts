// The encoder page's storage partition: it may load its own files and capture against a ticket, and nothing else.
import type { Page, Session } from '../../../../host/api';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import { handleLiveViewProtocol } from '../../../desktop/app-pages/page-server';
import { LIVE_VIEW_ORIGIN } from '../../../desktop/app-pages/page-sites';

/** Kept in memory only. */
export const LIVE_VIEW_PARTITION = 'hv-liveview';

export type CaptureGrants = {
  /** Does not use the ticket up. */
  hasValidTicket: () => boolean;
  /** Takes the ticket, and answers the page that it names. */
  grantCapture: () => Page | null;
};
export type EncoderPartitionDeps = {
  session: Session;
  encoderPage: () => Page | null;
  grants: CaptureGrants;
  pagesDir: string;
  log: Logger;
  warn: QuietLog['warn'];
};

export function lockEncoderPartition({ session, encoderPage, grants, pagesDir, log, warn }: EncoderPartitionDeps) {
  handleLiveViewProtocol(session, { rootFolder: pagesDir, log: log.child('app-protocol') });

  // A capture arrives as `media` with no kinds; a request that names `video` is refused. The
  // ticket is only looked at here, because `captureAsked` still has to take it.
  session.permissionAsked(({ page, permission, mediaKinds, isMainFrame }) => {
    const isCapture = permission === 'media' && mediaKinds.length === 0;
    // Without a window `encoderPage()` is null too, so a request without a page would match it if
    // null were not ruled out first.
    if (page !== null && page === encoderPage() && isMainFrame && isCapture && grants.hasValidTicket()) return true;
    warn(`perm:${permission}`, 'izin di sesi encoder Tampilan Langsung ditolak', { permission });
    return false;
  });
  // Refuses even while a ticket is valid; captures are decided in the handlers for asking.
  session.permissionChecked(({ permission }) => {
    warn(`check:${permission}`, 'pemeriksaan izin di sesi encoder Tampilan Langsung ditolak', { permission });
    return false;
  });
  session.captureAsked(({ frame }) => {
    // Comes before `grantCapture`, so a request from a wrong frame does not use up the ticket.
    if (frame === null || frame !== encoderPage()?.mainFrame) {
      warn('dm:frame', 'permintaan tangkap bukan dari frame utama encoder ditolak');
      return null;
    }
    // The ticket is spent from here on, even if the page it names is gone and the answer is null.
    const granted = grants.grantCapture();
    if (!granted?.mainFrame) {
      warn('dm:ticket', 'permintaan tangkap tanpa tiket sah ditolak');
      return null;
    }
    return { video: granted.mainFrame };
  });
  session.downloadStarted(({ download }) => {
    download.cancel();
    warn('download', 'unduhan dari sesi encoder ditolak');
  });
  session.beforeRequest(({ url }) => {
    // The slash closes the origin, so a longer host name that merely begins with it does not
    // match.
    if (url.startsWith(`${LIVE_VIEW_ORIGIN}/`) || url.startsWith('devtools://')) return {};
    warn('request', 'permintaan jaringan dari encoder ditolak');
    return { cancel: true };
  });
}
