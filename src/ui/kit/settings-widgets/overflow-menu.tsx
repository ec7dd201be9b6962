// Three dots that hold the rarer actions of a row of the settings. controls/menu.tsx has the items.
import { Ellipsis } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../controls/button';
import { DropdownMenu } from '../controls/dropdown-menu';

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
