// The button of every screen.
import { Slot } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names';

const VARIANTS = {
  primary: 'bg-accent-fill text-white shadow-low hover:bg-accent-fill-hover',
  secondary: 'border border-line-strong bg-surface text-foreground shadow-low hover:bg-surface-hover',
  ghost: 'text-muted hover:bg-hover hover:text-foreground aria-pressed:bg-pressed aria-pressed:text-foreground',
  outline: 'border border-control text-foreground hover:bg-hover',
  danger: 'bg-danger-fill text-white shadow-low hover:bg-danger-fill-hover',
  'danger-soft': 'bg-danger-soft text-danger hover:bg-danger-line',
  link: 'text-accent-text underline-offset-3 hover:underline',
  accent: 'border border-accent-line bg-accent-soft text-accent-text hover:bg-selected',
} as const;

const SIZES = {
  xs: "h-7 px-2.5 text-[12px] [&_svg:not([class*='size-'])]:size-3.5",
  sm: "h-8 px-3 text-[12.5px] [&_svg:not([class*='size-'])]:size-4",
  md: "h-9 px-3.5 text-[13px] [&_svg:not([class*='size-'])]:size-4",
  lg: "h-10 px-4.5 text-[13.5px] [&_svg:not([class*='size-'])]:size-4",
  icon: "size-8 [&_svg:not([class*='size-'])]:size-4",
  'icon-sm': "size-7 [&_svg:not([class*='size-'])]:size-[15px]",
  'icon-xs': "size-6 [&_svg:not([class*='size-'])]:size-3.5",
} as const;

export type ButtonVariant = keyof typeof VARIANTS;
export type ButtonSize = keyof typeof SIZES;
export type ButtonProps = ComponentProps<'button'> & {
  variant?: ButtonVariant;
  size?: ButtonSize;
  /** Gives the look to the one child instead, for example to a link. */
  asChild?: boolean;
};

export function Button({ variant = 'secondary', size = 'md', asChild = false, className, type, ...rest }: ButtonProps) {
  const Element = asChild ? Slot.Root : 'button';
  return (
    <Element
      // Not a button's own default: that would submit the form around it.
      type={asChild ? type : (type ?? 'button')}
      className={cn(
        'no-drag inline-flex shrink-0 cursor-default items-center justify-center gap-1.5 whitespace-nowrap rounded-md font-medium',
        'transition-[background-color,border-color,color,scale,opacity] duration-150 active:scale-98',
        'disabled:pointer-events-none disabled:opacity-45 aria-disabled:pointer-events-none aria-disabled:opacity-45',
        '[&_svg]:pointer-events-none [&_svg]:shrink-0',
        VARIANTS[variant],
        SIZES[size],
        variant === 'link' && 'h-auto px-0 active:scale-100',
        className,
      )}
      {...rest}
    />
  );
}
