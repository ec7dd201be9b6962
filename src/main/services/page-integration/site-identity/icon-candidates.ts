// Which of a site's icons to try first, judged by their addresses alone.
import { parsePlainWebAddress } from '../../../base/addresses/address-policy';

const MAX_INPUT_URLS = 32;
const MAX_DATA_URL_CHARS = 700_000; // 512 KiB in base64

export type IconCandidate = {
  address: string;
  /**
   * Only when there is none before it: the place where sites keep an icon that their pages do not name, and what a page
   * has drawn itself, for that often holds the number of unread messages.
   */
  isLastResort: boolean;
};

export const isDrawn = (address: string) => address.startsWith('data:');

export function rankCandidates(addresses: readonly string[], pageAddress: string): IconCandidate[] {
  const named = new Set(addresses.slice(0, MAX_INPUT_URLS).flatMap((address) => cleanCandidate(address) ?? []));
  const guess = parsePlainWebAddress(pageAddress) && new URL('/favicon.ico', pageAddress).href;
  const candidates = [...named].map((address) => ({
    address,
    isLastResort: isDrawn(address),
    score: scoreOf(address),
  }));
  if (guess && !named.has(guess)) candidates.push({ address: guess, isLastResort: true, score: 10 });
  return candidates.sort((one, other) => other.score - one.score);
}

function cleanCandidate(address: string): string | null {
  if (!isDrawn(address)) return parsePlainWebAddress(address)?.href ?? null;
  return address.length <= MAX_DATA_URL_CHARS && /^data:image\/[\w.+-]+[;,]/i.test(address) ? address : null;
}

/** Sharp at every size comes first, then the larger the better. */
function scoreOf(address: string): number {
  if (isDrawn(address)) return /^data:image\/svg/i.test(address) ? 2 : 1;
  const path = new URL(address).pathname.toLowerCase();
  if (path.endsWith('.svg')) return /mask|pinned/.test(path) ? 5 : 100; // those have one colour
  if (path.endsWith('.png')) return 60 + sizeBonus(path);
  if (path.endsWith('.webp')) return 58 + sizeBonus(path);
  if (path.endsWith('.ico')) return 40;
  return /\.(?:gif|jpe?g)$/.test(path) ? 30 : 35;
}

function sizeBonus(path: string): number {
  const [, width, number] = path.match(/(\d{2,4})x\d{2,4}|[-_.](\d{2,3})\.\w+$/) ?? [];
  const side = Number(width ?? number);
  if (side) return side < 32 ? -25 : Math.min(side, 256) / 8;
  return path.includes('apple-touch-icon') ? 20 : 0;
}
