// A turning ring: something is under way and its end is not known.
import type { ComponentProps } from 'react';
import { cn } from './class-names';

export function Spinner({ label, className, ...rest }: ComponentProps<'svg'> & { label?: string }) {
  return (
    <svg
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      strokeLinecap="round"
      className={cn('keep-motion size-4 shrink-0 animate-spin', className)}
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
      {...rest}
    >
      <circle cx="8" cy="8" r="6.5" opacity="0.22" />
      <path d="M8 1.5A6.5 6.5 0 0 1 14.5 8" />
    </svg>
  );
}
