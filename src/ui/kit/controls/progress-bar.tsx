// How much of something is done, as a bar.
import { cn } from './class-names';

const TONES = {
  accent: 'bg-accent',
  success: 'bg-success-mark',
  warning: 'bg-warning-mark',
  danger: 'bg-danger-mark',
  muted: 'bg-subtle',
} as const;

export type ProgressBarProps = {
  /** 0 to 1; null while the end is not known. */
  value: number | null;
  label: string;
  tone?: keyof typeof TONES;
  className?: string;
};

export function ProgressBar({ value, label, tone = 'accent', className }: ProgressBarProps) {
  const percent = value === null ? undefined : Math.round(Math.min(1, Math.max(0, value)) * 100);
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      className={cn('h-1.5 w-full overflow-hidden rounded-full bg-pressed', className)}
    >
      {percent === undefined ? (
        <div className={cn('keep-motion h-full w-2/5 animate-shimmer rounded-full', TONES[tone])} />
      ) : (
        <div
          className={cn('h-full rounded-full transition-[width] duration-300 ease-out', TONES[tone])}
          style={{ width: `${percent}%` }}
        />
      )}
    </div>
  );
}
