// Shows outside the window how much is unread: on the dock or launcher icon, or on the taskbar button.
import type { App, Image, Images } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import { decodeOverlayPng } from './overlay-picture';
import { drawOverlayDot, UNREAD_RED } from './pixel-painter';
import type { TaskbarOverlay } from './taskbar-overlay';

/**
 * In pixels, for the longer side: 256 is accepted, 257 is not.
 */
const MAX_PICTURE_SIDE = 256;

/**
 * The two are independent: a count of 0 with a dot is valid and means unread, number unknown.
 */
type Unread = { count: number; hasDot: boolean };
const NOTHING: Unread = { count: 0, hasDot: false };

export type BadgeControllerDeps = {
  host: { app: Pick<App, 'platform' | 'setBadgeCount' | 'setDockText'>; images: Images };
  overlay: Pick<TaskbarOverlay, 'showUnread'>;
  lang: () => Lang;
  log: Logger;
};
export type BadgeController = ReturnType<typeof createBadgeController>;

export function createBadgeController({ host, overlay, lang, log }: BadgeControllerDeps) {
  const { app, images } = host;
  const isTaskbar = app.platform === 'win32';
  const isDock = app.platform === 'darwin';
  // Null until the first setCount, so even a first call with 0 and no dot differs from it and gets
  // applied.
  let wanted: Unread | null = null;
  let isHidden = false;
  // Shared by both messages below, so one controller logs at most one badge problem, however often
  // the count changes.
  let isProblemTold = false;
  /** The page draws the number, since it has the fonts. */
  let picture: { dataUrl: string; count: number } | null = null;
  // Drawn on first need and then reused for each later dot.
  let dot: Image | null = null;

  // Off the taskbar, being hidden and having no count yet both show NOTHING, which clears the
  // icon.
  const update = () => (isTaskbar ? updateOverlay() : showOnIcon((!isHidden && wanted) || NOTHING));

  function showOnIcon({ count, hasDot }: Unread) {
    const tellOnce = (message: string, details?: { err: unknown }) => {
      if (!isProblemTold) log.debug(message, details);
      isProblemTold = true;
    };
    try {
      if (!app.setBadgeCount(count)) tellOnce('badge aplikasi tidak didukung lingkungan desktop ini');
      // The text is touched only for a count of zero; with 3 unread, writing it could replace the
      // number just set.
      if (isDock && count === 0) app.setDockText(hasDot ? '•' : '');
    } catch (err) {
      tellOnce('badge aplikasi gagal diset', { err });
    }
  }

  /** Null keeps what is there. */
  function drawOverlay(): { image: Image | null; description: string } | null {
    // The order decides: hidden beats everything, then the page's picture if its count is above
    // zero, then the dot, then an empty overlay.
    if (isHidden) return { image: null, description: '' };
    if (picture && picture.count > 0) {
      const image = readPicture(picture.dataUrl);
      // A refused picture makes this null, so the button keeps its present overlay and does not
      // fall back to the dot.
      return image && { image, description: t(lang(), 'tray.tooltipUnread', { count: picture.count }) };
    }
    if (!wanted?.hasDot) return { image: null, description: '' };
    dot ??= images.fromPixels([drawOverlayDot(UNREAD_RED)]);
    return { image: dot, description: t(lang(), 'tray.tooltipNew') };
  }

  // The prefix, length and signature are checked before the image decoder sees the bytes; the
  // sides can only be checked after decoding.
  function readPicture(dataUrl: string): Image | null {
    const bytes = decodeOverlayPng(dataUrl);
    const image = bytes && images.fromPng(bytes);
    const { width, height } = image?.size() ?? { width: 0, height: 0 };
    if (image && !image.isEmpty && Math.max(width, height) <= MAX_PICTURE_SIDE) return image;
    log.warn('ikon overlay dari renderer ditolak');
    return null;
  }

  function updateOverlay() {
    const next = drawOverlay();
    if (next) overlay.showUnread(next.image, next.description);
  }

  return Object.freeze({
    /** `hasDot`: something is unread that nobody can count. */
    setCount(count: number, hasDot = false) {
      if (count === wanted?.count && hasDot === wanted.hasDot) return;
      wanted = { count, hasDot };
      // While hidden the value is just remembered; setHidden(false) calls update, which shows it.
      if (!isHidden) update();
    },
    /** From the main window's page. */
    setOverlay(dataUrl: string | null, count: number) {
      // Other platforms get their number from setCount alone.
      if (!isTaskbar) return;
      // Stored even while hidden, when updateOverlay just sends the empty overlay again. This
      // count is used for the picture's description and does not change the one from setCount.
      picture = dataUrl === null ? null : { dataUrl, count };
      updateOverlay();
    },
    /** While the privacy screen is on. */
    setHidden(next: boolean) {
      if (isHidden === next) return;
      // Has to change before update runs, because both ways of drawing read it.
      isHidden = next;
      update();
    },
  });
}
