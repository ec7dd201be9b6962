// The classic profile: three presets, and six levels by which a busy computer sends less.
import { LIVE_VIEW_LIMITS as LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewLimitation } from '../../../../shared/sharing/live-view-values';
import type { LiveViewQualityMode } from '../../../../shared/sharing/live-view-vocabulary';

export const CLASSIC_QUALITY_PRESETS = {
  auto: { maxBitrate: 2_500_000, maxFramerate: 30, scaleResolutionDownBy: 1, maxWidth: Infinity },
  hemat: { maxBitrate: 300_000, maxFramerate: 10, scaleResolutionDownBy: 1.5, maxWidth: 1_280 },
  tajam: { maxBitrate: 2_500_000, maxFramerate: 15, scaleResolutionDownBy: 1, maxWidth: Infinity },
} as const;

/** First fewer frames, then smaller ones: text stays sharp as long as it can. */
const CLASSIC_CPU_STEPS = [
  [30, 1_920],
  [20, 1_920],
  [15, 1_920],
  [15, 1_600],
  [15, 1_280],
  [15, 960],
] as const;

export type CpuState = Readonly<{ level: number; cpuMs: number; cleanMs: number }>;
export const FRESH_CPU_STATE: CpuState = { level: 0, cpuMs: 0, cleanMs: 0 };

export function classicLimits(mode: LiveViewQualityMode, level: number) {
  const [fps, w] = CLASSIC_CPU_STEPS[level]!;
  const h = Math.round((w * LIMITS.captureMaxHeight) / LIMITS.captureMaxWidth);
  return { w, h, fps: Math.min(fps, CLASSIC_QUALITY_PRESETS[mode].maxFramerate) };
}

export function classicEncoding(mode: LiveViewQualityMode, level: number, capturedWidth = 0) {
  const { maxBitrate, scaleResolutionDownBy, maxWidth } = CLASSIC_QUALITY_PRESETS[mode];
  const divisor = Math.max(scaleResolutionDownBy, capturedWidth / maxWidth);
  return {
    maxBitrate,
    maxFramerate: classicLimits(mode, level).fps,
    scaleResolutionDownBy: Math.round(divisor * 1_000) / 1_000,
  };
}

/** Passes over the levels that change nothing in this mode. */
function nextCpuLevel(mode: LiveViewQualityMode, level: number, direction: 'lower' | 'higher'): number {
  const settings = CLASSIC_CPU_STEPS.map((_, index) => JSON.stringify(classicLimits(mode, index)));
  const current = settings[level]!;
  if (direction === 'higher') return Math.max(0, settings.indexOf(settings[settings.indexOf(current) - 1] ?? current));
  const lower = settings.lastIndexOf(current) + 1;
  return lower < settings.length ? lower : level;
}

export function classicCpuStep(
  state: CpuState,
  tick: { limitation: LiveViewLimitation | null; dtMs: number },
  mode: LiveViewQualityMode,
): CpuState {
  const { level } = state;
  const dt = Math.max(0, Math.min(tick.dtMs, 2 * LIMITS.statsIntervalMs));
  const next =
    tick.limitation === 'cpu'
      ? { level, cpuMs: state.cpuMs + dt, cleanMs: 0 }
      : { level, cpuMs: 0, cleanMs: state.cleanMs + dt };
  if (next.cpuMs >= LIMITS.cpuLimitationMs) return { ...FRESH_CPU_STATE, level: nextCpuLevel(mode, level, 'lower') };
  if (level > 0 && next.cleanMs >= LIMITS.cpuRecoverMs)
    return { ...FRESH_CPU_STATE, level: nextCpuLevel(mode, level, 'higher') };
  return next;
}
