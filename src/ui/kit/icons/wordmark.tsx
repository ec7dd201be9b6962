// The product's name in the brand's lettering, as high as its font size unless a class says otherwise.

import { WORDMARK_PATHS, WORDMARK_STROKE, WORDMARK_VIEWBOX } from '../../../shared/app/brand-shapes';
import { cn } from '../controls/class-names';
import { useUniqueSvgId } from '../controls/unique-svg-id';

/**
 * Draws the name as four stroked paths. The first and third take gradients whose colours come from
 * CSS variables with built-in fallbacks; the second and fourth follow the text colour around them.
 */
const { x, y, width, height } = WORDMARK_VIEWBOX;

/**
 * With a label it is an image of that name; without one it is hidden from screen readers.
 */
export function Wordmark({ label, className }: { label?: string; className?: string }) {
  // Ids count for the whole page, so two wordmarks with equal gradient ids would share one
  // definition; the prefix keeps each one's own.
  const id = useUniqueSvgId();
  return (
    <svg
      viewBox={`${x} ${y} ${width} ${height}`}
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
      fill="none"
      strokeWidth={WORDMARK_STROKE}
      strokeLinecap="round"
      strokeLinejoin="round"
      className={cn('h-4 w-auto shrink-0', className)}
    >
      <defs>
        <linearGradient id={`${id}-a`} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="var(--brand-text-a, #D8CCFF)" />
          <stop offset="1" stopColor="var(--brand-text-b, #8B5CF6)" />
        </linearGradient>
        <linearGradient id={`${id}-b`} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="var(--brand-text-b, #8B5CF6)" />
          <stop offset="1" stopColor="var(--brand-text-c, #22D3EE)" />
        </linearGradient>
      </defs>
      <path d={WORDMARK_PATHS.first} stroke={`url(#${id}-a)`} />
      <path d={WORDMARK_PATHS.second} stroke="currentColor" />
      <path d={WORDMARK_PATHS.third} stroke={`url(#${id}-b)`} />
      <path d={WORDMARK_PATHS.fourth} stroke="currentColor" />
    </svg>
  );
}
