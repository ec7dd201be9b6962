// One choice out of a few short words, side by side.
import { ToggleGroup } from 'radix-ui';
import type { ReactNode } from 'react';
import { ToggleRoot } from './arrow-groups';
import { cn } from './class-names';

export type SegmentedControlProps<Value extends string> = {
  value: Value;
  options: ReadonlyArray<{ value: Value; label: ReactNode; icon?: ReactNode }>;
  onChange: (value: Value) => void;
  /** For screen readers. */
  label: string;
  size?: 'sm' | 'md';
  className?: string;
};

export function SegmentedControl<Value extends string>({
  value,
  options,
  onChange,
  label,
  size = 'md',
  className,
}: SegmentedControlProps<Value>) {
  return (
    <ToggleRoot
      type="single"
      value={value}
      // Pressing the chosen segment again reports an empty value; something is always chosen here.
      onValueChange={(next) => next && onChange(next as Value)}
      aria-label={label}
      className={cn(
        'no-drag inline-flex shrink-0 gap-0.5 rounded-md border border-line bg-sunken p-0.5 text-muted',
        className,
      )}
    >
      {options.map((option) => (
        <ToggleGroup.Item
          key={option.value}
          value={option.value}
          className={cn(
            'inline-flex items-center justify-center gap-1.5 whitespace-nowrap rounded-sm px-2.5 font-medium transition-colors duration-150',
            'hover:text-foreground data-[state=on]:bg-raised data-[state=on]:text-foreground data-[state=on]:shadow-mid [&_svg]:size-3.5',
            size === 'sm' ? 'h-6 text-micro' : 'h-7 text-caption',
          )}
        >
          {option.icon}
          {option.label}
        </ToggleGroup.Item>
      ))}
    </ToggleRoot>
  );
}
