// One titled part of a transfer's dialog.
import type { ReactNode } from 'react';

/**
 * Lays out a heading with an optional aside at its right end, above the content, at a minimum
 * height that fits both.
 */
export const DialogSection = ({
  title,
  aside,
  children,
}: {
  title: string;
  aside?: ReactNode;
  children: ReactNode;
}) => (
  <section className="flex flex-col gap-2">
    <div className="flex min-h-6 items-center justify-between gap-3 text-caption text-muted">
      <h3 className="font-semibold text-body-sm text-foreground">{title}</h3>
      {aside}
    </div>
    {children}
  </section>
);
