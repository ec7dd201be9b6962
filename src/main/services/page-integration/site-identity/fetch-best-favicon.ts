// Gets the best icon of a site as a data address that is small enough to be stored.
import type { FetchOptions, FetchResponse, Image } from '../../../../host/api';
import { MAX_SYNCED_ICON_CHARS } from '../../../../shared/services/service';
import type { Timers } from '../../../base/timing/timers';
import { type IconCandidate, isDrawn } from './icon-candidates';
import { sniffImage } from './image-type';

const MAX_FAVICON_CANDIDATES = 4;
const MAX_FETCH_BYTES = 512 * 1024;
const FAVICON_FETCH_TIMEOUT_MS = 10_000;
const ICON_TARGET_PX = 64;
const ACCEPT = 'image/svg+xml,image/png,image/x-icon,image/webp,image/*;q=0.8,*/*;q=0.5';

export type FetchBestFaviconDeps = {
  fetch: (address: string, options: FetchOptions) => Promise<FetchResponse>;
  /** Null for what is no picture, or an empty one. */
  fitImage: (dataUrl: string, side: number) => Promise<Image | null>;
  timers: Pick<Timers, 'after'>;
};
/**
 * The side is the shorter edge after fitting, or infinity for SVG, which is sharp at any size.
 */
type Icon = { dataUrl: string; side: number };
export type FoundIcon = { dataUrl: string; isDrawn: boolean };

/**
 * Tries the candidates in their given order, one at a time, and keeps the largest. A candidate
 * that fails is passed over, and null means that none of those tried could be used.
 */
export async function fetchBestFavicon(
  candidates: readonly IconCandidate[],
  deps: FetchBestFaviconDeps,
): Promise<FoundIcon | null> {
  let best: (Icon & FoundIcon) | null = null;
  for (const { address, isLastResort } of candidates.slice(0, MAX_FAVICON_CANDIDATES)) {
    // With a best of 32 the next ordinary candidate is still tried, but a last resort is not. A
    // side of 64 or an SVG ends the search.
    if (best && (isLastResort || best.side >= ICON_TARGET_PX)) break;
    const bytes = isDrawn(address) ? decodeDataUrl(address) : await download(address, deps);
    const icon = bytes && (await toIcon(bytes, deps));
    // Strictly larger, so of two icons with side 32 the earlier one stays.
    if (icon && icon.side > (best?.side ?? 0)) best = { ...icon, isDrawn: isDrawn(address) };
  }
  return best;
}

function decodeDataUrl(address: string): Uint8Array | null {
  const comma = address.indexOf(',');
  try {
    // Percent escapes are undone first, for base64 too, where characters such as + and / may be
    // written as escapes.
    const text = decodeURIComponent(address.slice(comma + 1));
    return Buffer.from(text, /;\s*base64$/i.test(address.slice(0, comma)) ? 'base64' : 'utf8');
  } catch {
    return null; // a broken escape
  }
}

/** Null whatever goes wrong: the next icon may be fine. */
async function download(address: string, { fetch, timers }: FetchBestFaviconDeps): Promise<Uint8Array | null> {
  const request = new AbortController();
  // Covers the body as well as the headers, because the timer is cancelled only in the finally
  // block.
  const cancelTimer = timers.after(FAVICON_FETCH_TIMEOUT_MS, () => request.abort());
  try {
    const options = { headers: { Accept: ACCEPT }, credentials: 'include', signal: request.signal } as const;
    const response = await fetch(address, options);
    const isFine = response.status >= 200 && response.status < 300;
    // The header spares a download that announces itself as too large. It may be absent or wrong,
    // so the loop below counts the real bytes too.
    if (!isFine || Number(response.header('Content-Length')) > MAX_FETCH_BYTES) return null;
    const parts: Uint8Array[] = [];
    let size = 0;
    for await (const part of response.body) {
      size += part.length;
      if (size > MAX_FETCH_BYTES) return null;
      parts.push(part);
    }
    return Buffer.concat(parts);
  } catch {
    return null;
  } finally {
    cancelTimer();
    request.abort(); // what is left of it
  }
}

async function toIcon(bytes: Uint8Array, { fitImage }: FetchBestFaviconDeps): Promise<Icon | null> {
  const type = sniffImage(bytes);
  if (type === null) return null;
  const original = toDataUrl(type, bytes);
  const drawn = await fitImage(original, ICON_TARGET_PX);
  if (drawn === null) return null;
  const { width, height } = drawn.size();
  // Length is measured on the address, where base64 turns 3 bytes into 4 characters. What may not
  // be stored as it came is replaced by a PNG of the fitted drawing.
  const isStorable = type !== 'jpeg' && type !== 'gif' && original.length <= MAX_SYNCED_ICON_CHARS;
  // The side comes from the drawing, which was fitted to 64: an icon of 256 by 256 counts as 64,
  // and one of 64 by 20 counts as 20.
  return {
    dataUrl: isStorable ? original : toDataUrl('png', drawn.toPng()),
    side: type === 'svg+xml' ? Number.POSITIVE_INFINITY : Math.min(width, height),
  };
}

const toDataUrl = (type: string, bytes: Uint8Array) =>
  `data:image/${type};base64,${Buffer.from(bytes).toString('base64')}`;
