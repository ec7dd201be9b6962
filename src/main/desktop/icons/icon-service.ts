// The pictures that the desktop shows outside our pages: of services, and in the tray.
import type { App, Image, Images } from '../../../host/api';
import type { ServiceDefinition } from '../../../shared/services/catalog';
import type { Logger } from '../../base/logging/log';
import { fallbackIcon, withUnreadDot } from './pixel-painter';
import { createResourcePictures } from './resource-pictures';

const SERVICE_ICON_SIDE = 64;
/**
 * The side of a drawn tray icon; pictures found among the resources are not resized to it.
 */
const TRAY_SIDES: Record<App['platform'], number> = { win32: 16, darwin: 18, linux: 24 };
const MAX_CUSTOM_ICONS = 16;
/** For drawings that leave their colour to the place they are shown in. */
const NEUTRAL_COLOR = '#8a8a9c';

/** Draws in two scales; null when nothing came of it. */
export type Rasterizer = {
  rasterize(svg: string, side: number): Promise<Image | null>;
  rasterizeImage(dataUrl: string, side: number): Promise<Image | null>;
};

export type IconServiceDeps = {
  app: Pick<App, 'platform' | 'appFolder' | 'resourcesFolder'>;
  images: Images;
  rasterizer: Rasterizer;
  getDefinition: (type: string) => Pick<ServiceDefinition, 'icon'> | undefined;
  log: Logger;
};

export function createIconService({ app, images, rasterizer, getDefinition, log }: IconServiceDeps) {
  const { platform } = app;
  const resources = createResourcePictures({ app, images });
  const catalogIcons = new Map<string, Promise<Image | null>>();
  // Keyed by the whole data URL, so its entries can be large and many; drawCustomIcon limits their
  // number. The catalog's cache is keyed by service type and has no limit.
  const customIcons = new Map<string, Promise<Image | null>>();
  const trayIcons = new Map<string, Promise<Image>>();

  /** Who asks meanwhile shares the drawing; one that failed is tried again the next time. */
  function drawOnce(cache: Map<string, Promise<Image | null>>, key: string, draw: () => Promise<Image | null>) {
    const known = cache.get(key);
    if (known) return known;
    // The catch comes before the then, so a drawing that throws is treated like one that gives
    // null, and callers never see a rejection.
    const drawing = draw()
      .catch((err) => {
        log.debug('ikon layanan tidak tergambar', { err });
        return null;
      })
      .then((image) => {
        // The entry may have been pushed out and drawn anew under the same key meanwhile; a late
        // failure of the old drawing must not remove the new one.
        if (image === null && cache.get(key) === drawing) cache.delete(key);
        return image;
      });
    cache.set(key, drawing);
    return drawing;
  }

  async function drawCatalogIcon(type: string): Promise<Image | null> {
    const svg = getDefinition(type)?.icon;
    // A type without a definition or icon gives null, which drawOnce does not keep, so the
    // definition is looked up again next time.
    return svg ? rasterizer.rasterize(svg.replaceAll('currentColor', NEUTRAL_COLOR), SERVICE_ICON_SIDE) : null;
  }

  function drawCustomIcon(dataUrl: string): Promise<Image | null> {
    const icon = drawOnce(customIcons, dataUrl, () => rasterizer.rasterizeImage(dataUrl, SERVICE_ICON_SIDE));
    // A Map lists its keys in the order they were added, and a hit does not move a key, so the
    // picture added first goes first. With a 17th key the first is deleted, then the size is 16
    // and the loop stops. Whoever awaits a deleted drawing still gets it.
    for (const oldest of customIcons.keys()) {
      if (customIcons.size <= MAX_CUSTOM_ICONS) break;
      customIcons.delete(oldest);
    }
    return icon;
  }

  async function drawBrandMark(side: number): Promise<Image | null> {
    const svg = await resources.text('brand/icon.svg');
    return svg === null ? null : rasterizer.rasterize(svg, side);
  }

  // Two bitmaps, for scales 1 and 2.
  const fallbackImage = (side: number) => images.fromPixels([fallbackIcon(side), fallbackIcon(side, 2)]);

  // Tries the picture from the resources, then the brand mark, then the painted fallback. Only the
  // last two get a dot painted on, since the resources have an unread picture of their own.
  async function drawTrayIcon(isUnread: boolean): Promise<Image> {
    if (platform === 'darwin') {
      const template = await resources.picture(isUnread ? 'tray/trayUnreadTemplate' : 'tray/trayTemplate');
      // macOS colours a template image itself to suit the menu bar.
      template?.setTemplate(true);
      if (template) return template;
    } else {
      const picture = await resources.picture(isUnread ? 'tray/tray-color-unread' : 'tray/tray-color');
      if (picture) return picture;
    }
    const side = TRAY_SIDES[platform];
    // A failed drawing counts as no mark, so the fallback still follows.
    const mark = await drawBrandMark(side).catch(() => null);
    if (!mark) log.info('ikon tray: memakai ikon cadangan');
    const plain = mark ?? fallbackImage(side);
    return isUnread ? addUnreadDot(plain) : plain;
  }

  // Paints the dot into each scale separately. The image's size is multiplied by the scale to get
  // the canvas: 24 at scale 2 gives 48 pixels. Rounding keeps the sides whole at fractional
  // scales.
  function addUnreadDot(image: Image): Image {
    const bitmaps = image.scales.map((scale) => {
      const { width, height } = image.size(scale);
      const canvas = {
        width: Math.round(width * scale),
        height: Math.round(height * scale),
        pixels: image.pixels(scale),
      };
      return { ...withUnreadDot(canvas), scale, alpha: 'straight' as const };
    });
    return images.fromPixels(bitmaps);
  }

  return Object.freeze({
    /** `custom`: the picture that the user, or the service's site, has given the service. */
    async serviceIcon(type: string, custom: string | null): Promise<Image | null> {
      const own = custom ? await drawCustomIcon(custom) : null;
      // Reached when there is no own picture or it could not be drawn; null is left only if the
      // catalog has none either.
      return own ?? drawOnce(catalogIcons, type, () => drawCatalogIcon(type));
    },

    /** There always is one. */
    trayIcon(isUnread: boolean): Promise<Image> {
      const key = String(isUnread);
      const icon =
        trayIcons.get(key) ??
        drawTrayIcon(isUnread).catch((err) => {
          log.warn('ikon tray gagal dibuat', { err });
          trayIcons.delete(key);
          return fallbackImage(TRAY_SIDES.win32);
        });
      trayIcons.set(key, icon);
      return icon;
    },
  });
}
