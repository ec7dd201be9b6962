// The colours of the splash. They differ from the window's on purpose: it is a picture, not a part of the interface.
import type { ResolvedTheme } from '../theme-colors';

type Colors = {
  background: string;
  muted: string;
  track: string;
  /** How strongly the two lights behind the mark shine. */
  glow: { halo: number; accent: number };
};

export const SPLASH_COLORS: Readonly<Record<ResolvedTheme, Colors>> = {
  dark: { background: '#0A0918', muted: '#A29FB3', track: '#24212F', glow: { halo: 0.38, accent: 0.14 } },
  light: { background: '#FAF9FE', muted: '#5D5970', track: '#E8E5F0', glow: { halo: 0.24, accent: 0.1 } },
};
export const HALO_COLOR = '#8B5CF6';
export const SPLASH_SWEEP = ['#8B5CF6', '#22D3EE'] as const;

export function toRgba(color: string, alpha: number): string {
  const channels = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
  return `rgba(${channels.join(',')},${Math.round(alpha * 1_000) / 1_000})`;
}

/** How a light fades from its middle to its rim; a plain gradient would show an edge. */
const GLOW_FALLOFF = [
  [0, 1],
  [15, 0.88],
  [30, 0.64],
  [45, 0.4],
  [60, 0.21],
  [75, 0.08],
  [90, 0.02],
  [100, 0],
] as const;

export function glowGradient(color: string, alpha: number, center: string): string {
  const stops = GLOW_FALLOFF.map(([at, strength]) => `${toRgba(color, strength * alpha)} ${at}%`);
  return `radial-gradient(closest-side at ${center},${stops.join(',')})`;
}
