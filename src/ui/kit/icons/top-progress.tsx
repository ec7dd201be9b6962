// A thin line at the top of an area: something is loading there.
import { cn } from '../controls/class-names';

/**
 * Draws two shimmering strips inside one clipped line while active, and takes up no room
 * otherwise.
 */
export type TopProgressProps = { active: boolean; label: string; className?: string; testId?: string };

export function TopProgress({ active, label, className, testId = 'top-progress' }: TopProgressProps) {
  if (!active) return null;
  // There is no aria-valuenow, which marks the progress as indeterminate. The narrower strip
  // starts half a second later, so the two do not move as one.
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuetext={label}
      data-testid={testId}
      className={cn('keep-motion relative h-0.5 w-full overflow-hidden', className)}
    >
      <span className="absolute inset-y-0 left-0 w-1/2 animate-shimmer rounded-full bg-accent" />
      <span className="absolute inset-y-0 left-0 w-1/3 animate-shimmer rounded-full bg-accent opacity-60 [animation-delay:0.5s]" />
    </div>
  );
}
