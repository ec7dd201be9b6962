// One labelled line of examples.
import type { ReactNode } from 'react';

export const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="grid grid-cols-[130px_1fr] items-center gap-4">
    <span className="text-caption text-subtle">{label}</span>
    <div className="flex flex-wrap items-center gap-2.5">{children}</div>
  </div>
);
