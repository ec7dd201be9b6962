// A single line of text.
import type { ComponentProps } from 'react';
import { cn } from './class-names';

/** The look of a field, for other controls that take text. */
export const FIELD_CLASS = cn(
  'no-drag rounded-md border border-line-strong bg-surface text-foreground shadow-low outline-none',
  'transition-[border-color,box-shadow] duration-150 hover:border-control',
  'focus-visible:border-ring focus-visible:shadow-focus',
  'aria-invalid:border-danger aria-invalid:focus-visible:shadow-[0_0_0_3px_var(--color-danger-line)]',
  'disabled:pointer-events-none disabled:opacity-50',
);

export function TextInput({ className, ...rest }: ComponentProps<'input'>) {
  return (
    <input
      type="text"
      spellCheck={false}
      className={cn(FIELD_CLASS, 'h-9 w-full px-3 text-body-sm', className)}
      {...rest}
    />
  );
}
