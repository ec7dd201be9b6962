// The way to the viewer, through the encoder page's data channel.
import {
  encodeDesktopMessage,
  type LiveViewDesktopMessage,
} from '../../../../shared/sharing/live-view-desktop-message';
import type { LiveViewSessionDeps } from './session-deps';
import type { SessionFacts } from './session-record';

/** False: it was not sent. */
export type TellViewer = (message: LiveViewDesktopMessage) => boolean;

export const createViewerChannel =
  ({ encoder, log }: Pick<LiveViewSessionDeps, 'encoder' | 'log'>, session: SessionFacts): TellViewer =>
  (message) => {
    // Once the session has ended only the farewell passes, so it may be marked as ended first and
    // still tell the viewer why.
    if (session.ended && message.t !== 'ended') return false;
    const { sid } = session;
    const data = encodeDesktopMessage(message);
    if (data === null) log.warn('pesan Tampilan Langsung tidak sah tidak dikirim', { sid, t: message.t });
    else encoder.send('liveViewEnc:dcSend', { sid, data });
    // True means that the message was valid and handed to the encoder page, not that the viewer
    // has received it.
    return data !== null;
  };
