// An on/off switch. It takes effect at once; a choice that waits for a button is a `Checkbox`.
import { Switch as Kit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names';

export function Switch({ className, ...rest }: ComponentProps<typeof Kit.Root>) {
  return (
    <Kit.Root
      className={cn(
        'no-drag group relative inline-flex h-5 w-8.5 shrink-0 items-center rounded-full bg-control transition-colors duration-200',
        'data-[state=checked]:bg-accent-fill disabled:opacity-40',
        className,
      )}
      {...rest}
    >
      <Kit.Thumb
        className={cn(
          'block size-3 translate-x-[3px] rounded-full bg-white shadow-[0_1px_2px_rgb(0_0_0/0.3)]',
          'transition-[width,height,translate] duration-200 ease-out',
          'data-[state=checked]:size-4 data-[state=checked]:translate-x-[14.5px]',
        )}
      />
    </Kit.Root>
  );
}
