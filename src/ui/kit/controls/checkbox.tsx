// A box with a check mark, alone or with its words.
import { Check } from 'lucide-react';
import { Checkbox as Kit } from 'radix-ui';
import { type ComponentProps, useId } from 'react';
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

export type LabelledCheckboxProps = {
  label: string;
  /** What the choice means, below its label. */
  hint?: string | undefined;
  checked: boolean;
  onChange: (isChecked: boolean) => void;
  /** Sets it apart from the texts and fields around it. */
  isFramed?: boolean;
};

export function LabelledCheckbox({ label, hint, checked, onChange, isFramed = false }: LabelledCheckboxProps) {
  const id = useId();
  return (
    <div className={cn('flex gap-2.5 text-left', isFramed && 'rounded-lg border border-line px-3.5 py-3')}>
      <Checkbox
        id={id}
        aria-describedby={hint && `${id}-hint`}
        className="mt-0.5"
        checked={checked}
        onCheckedChange={(next) => onChange(next === true)}
      />
      <div className="min-w-0">
        <label htmlFor={id} className={cn('block text-body-sm text-foreground', isFramed && 'font-medium')}>
          {label}
        </label>
        {hint && (
          <p id={`${id}-hint`} className="break-words text-caption text-muted">
            {hint}
          </p>
        )}
      </div>
    </div>
  );
}
