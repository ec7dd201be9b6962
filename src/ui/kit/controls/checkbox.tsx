// A box with a check mark.
import { Check } from 'lucide-react';
import { Checkbox as Kit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './class-names';

export function Checkbox({ className, ...rest }: ComponentProps<typeof Kit.Root>) {
  return (
    <Kit.Root
      className={cn(
        'no-drag inline-flex size-4 shrink-0 items-center justify-center rounded-xs border-[1.5px] border-control bg-surface text-white',
        'transition-colors duration-150 hover:border-muted disabled:opacity-45',
        'data-[state=checked]:border-accent-fill data-[state=checked]:bg-accent-fill',
        className,
      )}
      {...rest}
    >
      <Kit.Indicator className="animate-fade-in">
        <Check className="size-3" strokeWidth={3.2} aria-hidden />
      </Kit.Indicator>
    </Kit.Root>
  );
}

export type LabelledCheckboxProps = { label: string; checked: boolean; onChange: (isChecked: boolean) => void };

export const LabelledCheckbox = ({ label, checked, onChange }: LabelledCheckboxProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the box inside is a button, which a label may hold
  <label className="flex items-start gap-2.5 text-body-sm text-foreground">
    <Checkbox checked={checked} onCheckedChange={(next) => onChange(next === true)} className="mt-0.5" />
    {label}
  </label>
);
