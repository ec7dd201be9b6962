// The meanings a message can have, with their colours and glyphs.
import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';

/**
 * The records below are keyed by this type, so a new tone does not compile until it has a text
 * colour, a box and an icon.
 */
export type Tone = 'info' | 'warning' | 'danger' | 'success' | 'neutral' | 'accent';

export const TONE_TEXT: Record<Tone, string> = {
  info: 'text-info',
  warning: 'text-warning',
  danger: 'text-danger',
  success: 'text-success',
  neutral: 'text-muted',
  accent: 'text-accent-text',
};

/**
 * Sets the colour of the border but not its width; the element brings its own `border` class.
 */
export const TONE_BOX: Record<Tone, string> = {
  info: 'border-info-line bg-info-soft',
  warning: 'border-warning-line bg-warning-soft',
  danger: 'border-danger-line bg-danger-soft',
  success: 'border-success-line bg-success-soft',
  neutral: 'border-line bg-hover',
  accent: 'border-accent-line bg-accent-soft',
};

/**
 * Three tones share `Info`, so only colour tells them apart.
 */
export const TONE_ICON: Record<Tone, LucideIcon> = {
  info: Info,
  warning: TriangleAlert,
  danger: CircleAlert,
  success: CircleCheck,
  neutral: Info,
  accent: Info,
};
