// Takes one picture of a page, as the only frame of a cast. The browser scales and encodes it, and it comes also while
// nothing in the window draws; a screenshot would wait for the window's next frame.
import type { Protocol } from '../protocol/protocol';

export type PictureOptions = { format: 'png' | 'jpeg'; quality?: number; maxWidth?: number };

const MAX_SIDE = 16_384; // without a limit the browser has one of its own, smaller than many windows
/** A page that hangs paints nothing. */
const MAX_WAIT_MS = 5_000;

/** In a session of its own, so that several pictures at the same time do not end each other's cast. */
export async function takePicture(protocol: Protocol, targetId: string, options: PictureOptions): Promise<Uint8Array> {
  const session = await protocol.attach(targetId, 'page');
  const detach = () => void protocol.root.send('Target.detachFromTarget', { sessionId: session.sessionId });
  const limit = setTimeout(detach, MAX_WAIT_MS);
  try {
    return await new Promise((resolve, reject) => {
      session.on('Page.screencastFrame', ({ data }) => resolve(Buffer.from(data, 'base64')));
      session.onGone(() => reject(new Error('the page gave no picture')));
      session.send('Page.startScreencast', { maxWidth: MAX_SIDE, maxHeight: MAX_SIDE, ...options }).catch(reject);
    });
  } finally {
    clearTimeout(limit);
    detach();
  }
}
