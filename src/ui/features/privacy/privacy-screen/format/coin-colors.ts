// The colours of an asset's badge: its own where it is well known, and always with a text that can be read.
import { contrastRatio, parseHexColor } from '../../../../logic/formatters/color';

/**
 * Keys are matched exactly, in upper case. A colour here is a starting point: `coinBadgeColors`
 * may darken it for the sake of the text.
 */
const COIN_COLORS: Readonly<Record<string, string>> = {
  BTC: '#f7931a',
  ETH: '#627eea',
  BNB: '#f3ba2f',
  SOL: '#9945ff',
  XRP: '#23292f',
  DOGE: '#c2a633',
  ADA: '#0033ad',
  TRX: '#eb0029',
  USDT: '#26a17b',
  USDC: '#2775ca',
  PEPE: '#3d8130',
  AVAX: '#e84142',
  DOT: '#e6007a',
  MATIC: '#8247e5',
  POL: '#8247e5',
  LINK: '#2a5ada',
  LTC: '#345d9d',
  SHIB: '#ffa409',
  TON: '#0098ea',
  NEAR: '#00c08b',
  ATOM: '#2e3148',
  SUI: '#4da2ff',
};
const WHITE = '#ffffff';
const NEAR_BLACK = '#14120e';

const toHex = (channels: number[]) =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`;

/** Its hue comes from the letters; saturation 62 %, lightness 46 %. */
function madeUpColor(symbol: string): string {
  // `>>> 0` keeps the hash an unsigned 32-bit number, so the hue is never negative. "ABC" hashes
  // to 64578, which leaves hue 138, a green.
  const hue = [...symbol].reduce((hash, letter) => (hash * 31 + letter.charCodeAt(0)) >>> 0, 0) % 360;
  // The usual conversion from HSL to RGB; the offsets 0, 8 and 4 give red, green and blue.
  const channel = (offset: number) => {
    const turn = (offset + hue / 30) % 12;
    return 255 * (0.46 - 0.62 * 0.46 * Math.max(-1, Math.min(turn - 3, 9 - turn, 1)));
  };
  return toHex([0, 8, 4].map(channel));
}

export function coinBadgeColors(symbol: string): { background: string; color: string } {
  const base = COIN_COLORS[symbol] ?? madeUpColor(symbol);
  const carriesWhite = (background: string) => contrastRatio(background, WHITE) >= 4.5;
  if (carriesWhite(base)) return { background: base, color: WHITE };
  const { r, g, b } = parseHexColor(base)!;
  // From 95 % down to 50 % of the base, so `find` takes the lightest shade that carries white. ETH
  // stops at 85 %: #627eea becomes #536bc7.
  const shades = Array.from({ length: 10 }, (_, step) => toHex([r, g, b].map((one) => (one * (95 - 5 * step)) / 100)));
  // A base on which near-black reaches 7 is kept undarkened, as with BTC. Near-black is also the
  // fallback when no shade carries white.
  const shade = contrastRatio(base, NEAR_BLACK) >= 7 ? undefined : shades.find(carriesWhite);
  return shade ? { background: shade, color: WHITE } : { background: base, color: NEAR_BLACK };
}
