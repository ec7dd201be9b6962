// Three dots that hold the rarer actions of a row of the settings. kit/menu.tsx has the items.
import { Ellipsis } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../kit/button';
import { DropdownMenu } from '../kit/dropdown-menu';

export type OverflowMenuProps = { label: string; children: ReactNode; testId?: string };

export const OverflowMenu = ({ label, children, testId }: OverflowMenuProps) => (
  <DropdownMenu
    align="end"
    sideOffset={4}
    occludesView={false}
    trigger={
      <Button variant="ghost" size="icon-sm" aria-label={label} data-testid={testId}>
        <Ellipsis aria-hidden />
      </Button>
    }
  >
    {children}
  </DropdownMenu>
);
