// A coloured dot beside a word that says the same.
import { cn } from '../controls/class-names';

const TONES = {
  success: 'bg-success-mark',
  warning: 'bg-warning-mark',
  danger: 'bg-danger-mark',
  accent: 'bg-accent',
  muted: 'bg-subtle',
} as const;

export type StatusDotProps = { tone: keyof typeof TONES; pulse?: boolean };

export const StatusDot = ({ tone, pulse = false }: StatusDotProps) => (
  <span aria-hidden className="relative inline-flex size-2 shrink-0">
    {pulse && <span className={cn('absolute inset-0 animate-ping rounded-full opacity-60', TONES[tone])} />}
    <span className={cn('relative size-2 rounded-full', TONES[tone])} />
  </span>
);
