// How much of something is done, as a small ring. Purely visual: say the value in words beside it.
import { cn } from './class-names';

const UNKNOWN_SHARE = 0.28;

export type ProgressRingProps = { value: number | null; size?: number; stroke?: number; className?: string };

export function ProgressRing({ value, size = 18, stroke = 2.25, className }: ProgressRingProps) {
  const radius = (size - stroke) / 2;
  const length = 2 * Math.PI * radius;
  const share = value === null ? UNKNOWN_SHARE : Math.min(1, Math.max(0, value));
  const circle = { cx: size / 2, cy: size / 2, r: radius };
  return (
    <svg
      aria-hidden
      width={size}
      height={size}
      viewBox={`0 0 ${size} ${size}`}
      fill="none"
      stroke="currentColor"
      strokeWidth={stroke}
      className={cn('shrink-0 text-accent', value === null && 'keep-motion animate-spin', className)}
    >
      <circle {...circle} opacity="0.2" />
      <circle
        {...circle}
        strokeLinecap="round"
        strokeDasharray={`${share * length} ${length}`}
        transform={`rotate(-90 ${size / 2} ${size / 2})`}
        className="transition-[stroke-dasharray] duration-300 ease-out"
      />
    </svg>
  );
}
