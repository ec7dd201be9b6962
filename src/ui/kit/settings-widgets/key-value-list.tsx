// Facts under their names.
import type { ReactNode } from 'react';
import { cn } from '../controls/class-names';

export type KeyValueItem = { label: string; value: ReactNode; testId?: string; mono?: boolean };
export type KeyValueListProps = { items: readonly KeyValueItem[]; columns?: 2 | 3 | 4; testId?: string };

const COLUMNS = { 2: 'sm:grid-cols-2', 3: 'sm:grid-cols-3', 4: 'sm:grid-cols-4' } as const;

export const KeyValueList = ({ items, columns = 2, testId }: KeyValueListProps) => (
  <dl data-testid={testId} className={cn('grid gap-x-6 gap-y-3', COLUMNS[columns])}>
    {items.map(({ label, value, testId: itemTestId, mono }) => (
      <div key={label} className="min-w-0">
        <dt className="text-micro text-subtle">{label}</dt>
        <dd
          data-testid={itemTestId}
          className={cn('selectable truncate', mono ? 'font-mono text-caption' : 'text-body-sm')}
        >
          {value}
        </dd>
      </div>
    ))}
  </dl>
);
