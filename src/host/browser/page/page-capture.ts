// Pictures of a page, each taken as the only frame of a cast. The browser scales and encodes it, and it comes also while
// nothing in the window draws; a screenshot would wait for the window's next frame.
import type { Page } from '../../api';
import { waitAtMost } from '../../wait-at-most';
import type { Protocol } from '../protocol/protocol';
import type { ShellPage } from '../target';
import { gone, type MainTarget } from './main-target';
import type { PageFrames } from './page-frames';

export type PageCaptureDeps = {
  page: () => Pick<Page, 'isDestroyed' | 'isCrashed'>;
  protocol: () => Protocol;
  main: Pick<MainTarget, 'whenReady'>;
  frames: Pick<PageFrames, 'ask'>;
  shell: Pick<ShellPage, 'call'>;
  isShown: () => boolean;
  /** Makes the element draw although nobody sees it; the answer ends that. */
  keepPainting: () => () => void;
};
type PictureOptions = { format: 'png' | 'jpeg'; quality?: number; maxWidth?: number };

const MAX_SIDE = 16_384; // without a limit the browser has one of its own, smaller than many windows
/** A page that hangs paints nothing. */
const MAX_WAIT_MS = 5_000;
/** The second frame begins when the first has been drawn. */
export const TWO_FRAMES = 'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))';
/** A busy page is pictured as it was. */
const DRAWING_LIMIT_MS = 500;

export function createPageCapture({ page, protocol, main, frames, shell, isShown, keepPainting }: PageCaptureDeps) {
  /** What a hidden page has changed meanwhile, and its new size, are drawn only when it is asked for. */
  async function drawAgain() {
    const draw = async () => {
      await shell.call('waitForFrame');
      await frames.ask(TWO_FRAMES);
    };
    const drawn = draw().catch(() => {}); // its document may go meanwhile
    await waitAtMost(DRAWING_LIMIT_MS, drawn);
  }

  /** In a session of its own, so that several pictures at the same time do not end each other's cast. */
  async function takePicture(targetId: string, options: PictureOptions): Promise<Uint8Array> {
    const browser = protocol();
    const session = await browser.attach(targetId, 'page');
    const detach = () => void browser.detach(session);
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

  return async function capture(options: PictureOptions): Promise<Uint8Array> {
    if (page().isDestroyed || page().isCrashed) throw gone();
    const release = keepPainting();
    try {
      const { id } = await new Promise(main.whenReady);
      if (!isShown()) await drawAgain();
      return await takePicture(id, options);
    } finally {
      release();
    }
  };
}
