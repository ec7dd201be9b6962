// One box of the dashboard.
import type { ReactNode } from 'react';
import { cn } from '../../../../kit/controls/class-names';

export type MarketCardProps = { label: string; isHeaded?: boolean; className?: string; children: ReactNode };

/**
 * The label names the section for assistive technology even when isHeaded is false, as in
 * ChartCard, whose controls take the place of the heading.
 */
export const MarketCard = ({ label, isHeaded = true, className, children }: MarketCardProps) => (
  <section
    aria-label={label}
    className={cn('flex min-w-0 flex-col gap-2.5 rounded-lg border border-line bg-surface p-3.5', className)}
  >
    {isHeaded && <h2 className="font-semibold text-body-sm">{label}</h2>}
    {children}
  </section>
);
