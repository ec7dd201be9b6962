// The page of the splash: one document without scripts and without files, so that it is there at once.
import { APP_NAME } from '../../../../shared/base/identifiers';
import type { Lang } from '../../../../shared/base/language';
import type { ResolvedTheme } from '../theme-colors';
import { escapeXml, markSvg, wordmarkSvg } from './brand-svg';
import { glowGradient, HALO_COLOR, SPLASH_COLORS, SPLASH_SWEEP } from './splash-colors';
import { motionStyles, type SplashMotion } from './splash-motion';

/**
 * The placement of the window uses this size too, and the positions below are derived from it, so
 * page and window stay equal.
 */
export const SPLASH_SIZE = { width: 480, height: 320 } as const;

const MARK_PX = 112;
const WORD_H = 24;
const BAR = { width: 160, height: 3 } as const;
const HALO_PX = 300;
const GAP = { markToWord: 8, wordToBar: 24, barToText: 12 } as const;
const TEXT_LINE = 16;
const OPTICAL_LIFT = 12; // the eye wants the block above the exact middle
const MARK_CENTER = { x: 0.48, y: 0.46 } as const; // the tail of the mark weighs less than its bow

/**
 * The parts from the top of the mark to the bottom of the status line: 112 + 8 + 24 + 24 + 3 + 12
 * + 16 = 199.
 */
const blockHeight = MARK_PX + GAP.markToWord + WORD_H + GAP.wordToBar + BAR.height + GAP.barToText + TEXT_LINE;
const markLeft = (SPLASH_SIZE.width - MARK_PX) / 2;
/**
 * (320 − 199) / 2 = 60.5 rounds to 61, and the lift makes it 49. The tops below build on it: word
 * 169, bar 217, status 232.
 */
const markTop = Math.round((SPLASH_SIZE.height - blockHeight) / 2) - OPTICAL_LIFT;
const wordTop = markTop + MARK_PX + GAP.markToWord;
const barTop = wordTop + WORD_H + GAP.wordToBar;
const statusTop = barTop + BAR.height + GAP.barToText;
/**
 * Puts the middle of the halo on the mark's visual centre: 184 + 53.76 − 150 = 87.76.
 */
const haloLeft = markLeft + MARK_PX * MARK_CENTER.x - HALO_PX / 2;
/**
 * Comes to 49 + 51.52 − 150 = −49.48, so the halo begins above the page and the stage cuts it off
 * there.
 */
const haloTop = markTop + MARK_PX * MARK_CENTER.y - HALO_PX / 2;

/**
 * Names installed fonts only, since the policy below lets no font be loaded. The double quotes
 * suit a `<style>` element but would end a `style="…"` attribute.
 */
const FONT_STACK =
  '"Segoe UI Variable Text","Segoe UI",system-ui,-apple-system,BlinkMacSystemFont,"Helvetica Neue",Ubuntu,"Noto Sans",Arial,sans-serif';
/**
 * Inline styles must stay allowed: the style sheet is inline, and so is the `--i` on each dot.
 * Scripts fall under `default-src 'none'`. The single quotes matter, because the text stands in a
 * double-quoted attribute.
 */
const SPLASH_CSP = "default-src 'none'; style-src 'unsafe-inline'; img-src data:; base-uri 'none'; form-action 'none'";
const SPLASH_TEXT: Readonly<Record<Lang, string>> = {
  id: 'Menyiapkan layanan…',
  en: 'Getting your services ready…',
};

export type SplashPageOptions = {
  lang: Lang;
  theme: ResolvedTheme;
  version: string;
  motion: SplashMotion;
  /** Hardware acceleration is off. */
  effectsLite: boolean;
};

export function splashHtml({ lang, theme, version, motion, effectsLite }: SplashPageOptions): string {
  // Both drawings share one document, so their prefixes differ; equal ids would let one refer to
  // the other's gradients. `rib` and `dot` are the selectors that the motion styles animate.
  const mark = markSvg({ surface: theme, idPrefix: 'hvs', size: MARK_PX, ribbonClass: 'rib', dotClass: 'dot' });
  const word = wordmarkSvg({ surface: theme, idPrefix: 'hvsw', height: WORD_H });
  const name = escapeXml(APP_NAME);
  const label = versionLabel(version);
  // The motion styles must follow the basic ones, because rules of equal weight are decided by
  // order. With motion, `.bar i` becomes a narrow bright light; without it, the full-width bar at
  // 60 percent opacity remains. An empty version label leaves its paragraph out altogether.
  return `<!doctype html>
<html lang="${lang}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${SPLASH_CSP}">
<meta name="color-scheme" content="${theme}">
<title>${name}</title>
<style>${styles(theme)}${motionStyles(motion, effectsLite)}</style>
</head>
<body>
<main class="stage" aria-label="${name}">
<div class="halo" aria-hidden="true"><i></i></div>
<div class="mark" role="img" aria-label="${name}">${mark}</div>
<div class="word" aria-hidden="true">${word}</div>
<div class="bar" aria-hidden="true"><i></i></div>
<p class="status" role="status">${escapeXml(SPLASH_TEXT[lang])}</p>
${label && `<p class="ver">${escapeXml(label)}</p>`}
</main>
</body>
</html>`;
}

function versionLabel(version: string): string {
  // Trimming comes before cutting, so that leading blanks do not use up the 40 characters. `
  // 1.2.3` followed by a line break gives `v1.2.3`.
  const text = version
    .replace(/[\0-\x1f\x7f]/g, '')
    .trim()
    .slice(0, 40);
  // Empty text stays empty instead of turning into a lone "v", and the page relies on that to
  // leave the label out.
  return text && `v${text}`;
}

function styles(theme: ResolvedTheme): string {
  const { background, muted, track, glow } = SPLASH_COLORS[theme];
  const { width, height } = SPLASH_SIZE;
  // Lies off the middle, to the lower right. It is listed first in the background below, and CSS
  // paints the first layer on top.
  const accentLight = glowGradient(SPLASH_SWEEP[1], glow.accent, '62% 64%');
  const haloLight = glowGradient(HALO_COLOR, glow.halo, 'center');
  return `
:root{color-scheme:${theme}}
html,body{margin:0;width:${width}px;height:${height}px;overflow:hidden;background:${background}}
body{color:${muted};font:500 12.5px/${TEXT_LINE}px ${FONT_STACK};letter-spacing:.01em;-webkit-font-smoothing:antialiased;user-select:none;cursor:default}
svg{display:block;overflow:visible;-webkit-user-drag:none}
.stage{position:relative;width:${width}px;height:${height}px;overflow:hidden}
.stage>*{position:absolute;margin:0}
.halo{left:${haloLeft.toFixed(2)}px;top:${haloTop.toFixed(2)}px;width:${HALO_PX}px;height:${HALO_PX}px;pointer-events:none}
.halo i{position:absolute;inset:0;border-radius:50%;background:${accentLight},${haloLight}}
.mark{left:${markLeft}px;top:${markTop}px;width:${MARK_PX}px;height:${MARK_PX}px}
.word{left:0;right:0;top:${wordTop}px;height:${WORD_H}px;display:flex;justify-content:center}
.bar{left:${(width - BAR.width) / 2}px;top:${barTop}px;width:${BAR.width}px;height:${BAR.height}px;border-radius:3px;background:${track};overflow:hidden}
.bar i{position:absolute;inset:0;opacity:.6;background:linear-gradient(90deg,${SPLASH_SWEEP.join()})}
.status{left:0;right:0;top:${statusTop}px;text-align:center}
.ver{right:14px;bottom:12px;font-size:10.5px;line-height:14px;opacity:.72;font-variant-numeric:tabular-nums;letter-spacing:.02em}`;
}
