// Says that there is nothing here yet, and what to do about it.
import type { ReactNode } from 'react';

export type EmptyStateProps = {
  icon: ReactNode;
  title: ReactNode;
  body?: ReactNode;
  action?: ReactNode;
  testId?: string;
};

export const EmptyState = ({ icon, title, body, action, testId }: EmptyStateProps) => (
  <div data-testid={testId} className="flex flex-col items-center gap-1.5 px-6 py-10 text-center">
    <span className="relative mb-3 flex size-13 items-center justify-center">
      <span aria-hidden className="absolute -inset-4 rounded-full bg-accent-soft blur-halo" />
      <span className="relative flex size-full items-center justify-center rounded-xl border border-line bg-raised text-accent-text shadow-low [&_svg]:size-6">
        {icon}
      </span>
    </span>
    <h3 className="font-semibold text-subtitle">{title}</h3>
    {body && <p className="max-w-[420px] text-balance text-body-sm text-muted">{body}</p>}
    {action && <div className="mt-3 flex flex-wrap justify-center gap-2">{action}</div>}
  </div>
);
