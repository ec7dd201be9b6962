// The head of a dialog, with a sign before its title.

import type { LucideIcon } from 'lucide-react';
import { DialogDescription, DialogHeader, DialogTitle } from './dialog';

export const MarkedHeader = ({
  Icon,
  title,
  description,
}: {
  Icon: LucideIcon;
  title: string;
  description: string;
}) => (
  <DialogHeader className="flex gap-3.5">
    <span className="flex size-10 shrink-0 items-center justify-center rounded-lg bg-accent-soft text-accent-text">
      <Icon aria-hidden className="size-5" />
    </span>
    <div>
      <DialogTitle>{title}</DialogTitle>
      <DialogDescription>{description}</DialogDescription>
    </div>
  </DialogHeader>
);
