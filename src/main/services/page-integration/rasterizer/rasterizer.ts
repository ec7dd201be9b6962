// Turns icons of any format into pictures of exact sizes. The core can read none but PNG, so a hidden page of the
// browser draws them, one after the other. It is there only while there is something to draw.
import type { Host, Image, Window } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import { type DrawingFrame, drawingScript } from './drawing-script';
import { parseDrawing } from './parse-drawing';

const PARTITION = 'hv-raster'; // in memory
const BLANK_PAGE = 'data:text/html,';
const OPEN_TIMEOUT_MS = 15_000;
const DRAW_TIMEOUT_MS = 5_000;
const IDLE_CLOSE_MS = 30_000;
const IMAGE_DATA_URL =
  /^data:image\/(?:png|jpeg|gif|webp|svg\+xml|x-icon|vnd\.microsoft\.icon);base64,[A-Za-z0-9+/]+={0,2}$/;

export type RasterizerDeps = Pick<Host, 'createWindow' | 'session' | 'images'> & { timers: Timers; log: Logger };
export type Rasterizer = ReturnType<typeof createRasterizer>;

export function createRasterizer({ createWindow, session, images, timers, log }: RasterizerDeps) {
  let window: Window | null = null;
  let lastJob: Promise<unknown> = Promise.resolve();
  let isDisposed = false;
  let cancelClosing: CancelTimer = () => {};

  function close() {
    cancelClosing();
    window?.destroy();
    window = null;
  }

  async function openPage() {
    if (window && !window.isDestroyed) return window.page;
    // Nothing in a picture may reach the network.
    session(PARTITION).beforeRequest(({ url }) => ({ cancel: !url.startsWith('data:') }));
    window = createWindow({
      kind: 'rasteriser',
      isHidden: true,
      canFocus: false,
      isInTaskbar: false,
      page: { partition: PARTITION },
    });
    const { page } = window;
    page?.mayNavigate(({ prevent }) => prevent());
    page?.onProcessGone(close);
    await page?.load(BLANK_PAGE);
    return page;
  }

  const within = <T>(limitMs: number, work: Promise<T>, problem: string) =>
    withTimeLimit(timers, limitMs, work, () => {
      throw new Error(problem);
    });

  async function drawNow(source: string, frames: readonly DrawingFrame[]): Promise<Image | null> {
    if (isDisposed) return null;
    cancelClosing();
    try {
      const page = await within(OPEN_TIMEOUT_MS, openPage(), 'jendela rasterizer melewati batas waktu');
      const drawing = page?.mainFrame?.run(drawingScript(source, frames));
      const answer = await within(DRAW_TIMEOUT_MS, Promise.resolve(drawing), 'rasterisasi melewati batas waktu');
      if (isDisposed) return null;
      const bitmaps = parseDrawing(answer, frames);
      cancelClosing = timers.after(IDLE_CLOSE_MS, close);
      if (!bitmaps) log.debug('gambar tidak terbaca di rasterizer');
      return bitmaps && images.fromPixels(bitmaps);
    } catch (err) {
      if (!isDisposed) log.warn('rasterisasi gagal', { err });
      close(); // also ends a drawing that still runs
      return null;
    }
  }

  async function draw(source: string, frames: readonly DrawingFrame[]): Promise<Image | null> {
    if (!IMAGE_DATA_URL.test(source)) return null;
    const job = lastJob.then(() => drawNow(source, frames));
    lastJob = job;
    return job;
  }

  const drawSquare = (source: string, side: number) =>
    draw(source, [
      { side, scale: 1, shape: 'square' },
      { side: 2 * side, scale: 2, shape: 'square' },
    ]);

  // Every failure answers null.
  return Object.freeze({
    /** For usual and for sharp screens. */
    rasterize: (svg: string, side: number) =>
      drawSquare(`data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`, side),
    rasterizeImage: drawSquare,
    /** In its own proportions and at most that large; a smaller one keeps its size. */
    fitImage: (dataUrl: string, side: number) => draw(dataUrl, [{ side, scale: 1, shape: 'inside' }]),
    dispose() {
      isDisposed = true;
      close();
    },
  });
}
