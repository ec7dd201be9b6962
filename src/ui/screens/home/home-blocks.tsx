// The frame that all blocks of the home screen share.
import type { CSSProperties, ReactNode } from 'react';
import { cn } from '../../kit/controls/class-names';

/** Comes up after the blocks with a lower index. */
export const RiseIn = ({ index, className, children }: { index: number; className?: string; children: ReactNode }) => (
  <div className={cn('rise-in', className)} style={{ '--rise-index': index } as CSSProperties}>
    {children}
  </div>
);

/**
 * The look of a card without any layout, so that a section and a button can both use it and add
 * their own.
 */
export const CARD_CLASS = 'rounded-xl border border-line bg-surface p-card shadow-low';
/**
 * Fits as many columns of at least 220px as there is room for. At 700px with 12px gaps that is
 * three of about 225px. Columns left empty keep their width, so a single card does not stretch.
 */
export const CARD_GRID_CLASS = 'grid grid-cols-[repeat(auto-fill,minmax(220px,1fr))] gap-3';

type HomeSectionProps = {
  title: ReactNode;
  icon?: ReactNode;
  action?: ReactNode;
  children: ReactNode;
  testId?: string;
};

/**
 * The heading row has a minimum height, so that it does not shrink when no action is given.
 */
export const HomeSection = ({ title, icon, action, children, testId }: HomeSectionProps) => (
  <section className="mt-8" data-testid={testId}>
    <div className="mb-3 flex min-h-8 items-center gap-2">
      {icon}
      <h3 className="flex min-w-0 items-center gap-2 truncate font-semibold text-subtitle">{title}</h3>
      <span className="-mr-3 ml-auto">{action}</span>
    </div>
    {children}
  </section>
);
