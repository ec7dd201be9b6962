// One choice out of a few, each with room for an explanation.
import { RadioGroup } from 'radix-ui';
import type { ReactNode } from 'react';
import { RadioRoot } from './arrow-groups';
import { cn } from './class-names';

export type RadioCardOption<Value extends string> = {
  value: Value;
  title: ReactNode;
  description?: ReactNode;
  icon?: ReactNode;
  badge?: ReactNode;
  tone?: 'danger';
  disabled?: boolean;
};

export type RadioCardsProps<Value extends string> = {
  value: Value | null;
  onChange: (value: Value) => void;
  options: ReadonlyArray<RadioCardOption<Value>>;
  ariaLabel: string;
  columns?: 1 | 2 | 3;
  testId?: string;
};

const COLUMNS = { 1: '', 2: 'sm:grid-cols-2', 3: 'sm:grid-cols-3' } as const;

export function RadioCards<Value extends string>({
  value,
  onChange,
  options,
  ariaLabel,
  columns = 1,
  testId,
}: RadioCardsProps<Value>) {
  return (
    <RadioRoot
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      aria-label={ariaLabel}
      data-testid={testId}
      className={cn('grid grid-cols-1 gap-2', COLUMNS[columns])}
    >
      {options.map(({ value: own, title, description, icon, badge, tone, disabled }) => (
        <RadioGroup.Item
          key={own}
          value={own}
          disabled={disabled}
          data-testid={testId && `${testId}-${own}`}
          className={cn(
            'no-drag group flex items-start gap-3 rounded-lg border border-line-strong bg-surface px-3.5 py-3 text-left shadow-low',
            'transition-[border-color,background-color] duration-150 hover:bg-surface-hover',
            'disabled:pointer-events-none disabled:opacity-50',
            tone === 'danger'
              ? 'data-[state=checked]:border-danger data-[state=checked]:bg-danger-soft'
              : 'data-[state=checked]:border-ring data-[state=checked]:bg-accent-soft',
          )}
        >
          <span
            className={cn(
              'mt-0.5 flex size-4 shrink-0 items-center justify-center rounded-full border-[1.5px] border-control',
              tone === 'danger'
                ? 'group-data-[state=checked]:border-danger'
                : 'group-data-[state=checked]:border-accent-text',
            )}
          >
            <RadioGroup.Indicator
              className={cn('size-2 animate-fade-in rounded-full', tone === 'danger' ? 'bg-danger' : 'bg-accent-text')}
            />
          </span>
          <span className="min-w-0 flex-1">
            <span className="flex items-center gap-1.5 font-medium text-body-sm text-foreground">
              {icon && <span className="shrink-0 text-muted [&_svg]:size-4">{icon}</span>}
              <span className="min-w-0 truncate">{title}</span>
              {badge}
            </span>
            {description && <span className="mt-0.5 block text-caption text-muted">{description}</span>}
          </span>
        </RadioGroup.Item>
      ))}
    </RadioRoot>
  );
}
