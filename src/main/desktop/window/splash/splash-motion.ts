// How the splash moves, in style sheets alone: the ribbon draws itself, the dots pop in and go up and down as if
// somebody were typing, and a light runs along the track.
import { MARK_BANDS, MARK_MOTION } from '../../../../shared/app/brand-shapes';
import { SPLASH_SWEEP, toRgba } from './splash-colors';

export type SplashMotion = 'full' | 'system' | 'reduce';

const REST_BEFORE_TYPING_MS = 200;
const HIGHLIGHT_PERCENT = 40; // of the track

const { drawEase: EASE, popDelayMs, popStaggerMs, popMs, typeStaggerMs } = MARK_MOTION;
const typeDelayMs = popDelayMs + (MARK_BANDS.l.dots.length - 1) * popStaggerMs + popMs + REST_BEFORE_TYPING_MS;
const [from, to] = SPLASH_SWEEP;

/** `effectsLite`: without hardware acceleration the breathing halo would cost too much. */
const motionCss = (effectsLite: boolean) => `
@keyframes hv-draw{from{stroke-dashoffset:100}to{stroke-dashoffset:0}}
@keyframes hv-pop{from{opacity:0;scale:0}to{opacity:1;scale:1}}
@keyframes hv-type{0%,52%,100%{translate:0 0}26%{translate:0 -${MARK_MOTION.typeLift}px}}
@keyframes hv-rise{from{opacity:0;transform:translateY(6px)}to{opacity:1;transform:none}}
@keyframes hv-fade{from{opacity:0}to{opacity:1}}
@keyframes hv-sweep{from{transform:translateX(-100%)}to{transform:translateX(${10_000 / HIGHLIGHT_PERCENT}%)}}
@keyframes hv-breathe{0%,100%{opacity:1;transform:scale(1)}50%{opacity:.72;transform:scale(.96)}}
.rib{stroke-dasharray:100 110;animation:hv-draw ${MARK_MOTION.drawMs}ms ${EASE} ${MARK_MOTION.drawDelayMs}ms both}
.dot{transform-box:fill-box;transform-origin:center;animation:
hv-pop ${popMs}ms ${MARK_MOTION.popEase} calc(${popDelayMs}ms + var(--i)*${popStaggerMs}ms) both,
hv-type ${MARK_MOTION.typePeriodMs}ms ${EASE} calc(${typeDelayMs}ms + var(--i)*${typeStaggerMs}ms) infinite both}
.word{animation:hv-rise 420ms ${EASE} 650ms both}
.halo{animation:hv-fade 900ms ${EASE} both}
${effectsLite ? '' : '.halo i{animation:hv-breathe 3600ms ease-in-out 900ms infinite both}'}
.bar,.status,.ver{animation:hv-fade 420ms ${EASE} 300ms both}
.bar i{width:${HIGHLIGHT_PERCENT}%;opacity:1;background:linear-gradient(90deg,${toRgba(from, 0)},${from} 35%,${to} 75%,${toRgba(to, 0)});
animation:hv-sweep 1400ms ${EASE} 450ms infinite both}`;

const STILL_CSS = '.rib,.dot,.word,.halo,.halo i,.bar,.bar i,.status,.ver{animation:none!important}';

/** "system" leaves the choice to the page, which knows what the desktop prefers. */
export function motionStyles(motion: SplashMotion, effectsLite: boolean): string {
  if (motion === 'reduce') return STILL_CSS;
  if (motion === 'full') return motionCss(effectsLite);
  return (
    `@media (prefers-reduced-motion:no-preference){${motionCss(effectsLite)}}` +
    `@media (prefers-reduced-motion:reduce){${STILL_CSS}}`
  );
}
