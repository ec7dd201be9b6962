// Reading colours, and whether one can be seen on another.
import { relativeLuminance } from '../../../shared/app/luminance';

/** "#8b5cf6" for "#8b5cf6", "8B5CF6" and the like, also for the short "#fff"; null for anything else. */
function normalColor(text: string): string | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(text.trim())?.[1]?.toLowerCase();
  if (!digits) return null;
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`;
}

export function parseHexColor(text: string): { r: number; g: number; b: number } | null {
  const color = normalColor(text);
  if (!color) return null;
  const value = Number.parseInt(color.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 0xff, b: value & 0xff };
}

/** 1 (the same) to 21 (black on white); 1 when either text is no color. */
export function contrastRatio(one: string, other: string): number {
  const [first, second] = [normalColor(one), normalColor(other)];
  if (!first || !second) return 1;
  const [darker = 0, lighter = 0] = [relativeLuminance(first), relativeLuminance(second)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

export function withAlpha(color: string, alpha: number): string {
  const rgb = parseHexColor(color);
  return rgb ? `rgb(${rgb.r} ${rgb.g} ${rgb.b} / ${alpha})` : 'transparent';
}
