// Three dots that hold the rarer actions of a row. Its menu also opens above a dialog, never over a service.
import { Ellipsis } from 'lucide-react';
import { DropdownMenu as Kit } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { Button } from '../kit/button';
import { cn } from '../kit/class-names';
import {
  DESTRUCTIVE_ITEM,
  MENU_ITEM,
  MENU_PANEL,
  MENU_SEPARATOR,
  MenuItemContent,
  type MenuItemParts,
} from '../kit/menu-look';

export type OverflowMenuProps = { label: string; children: ReactNode; testId?: string };

export const OverflowMenu = ({ label, children, testId }: OverflowMenuProps) => (
  <Kit.Root modal={false}>
    <Kit.Trigger asChild>
      <Button variant="ghost" size="icon-sm" aria-label={label} data-testid={testId}>
        <Ellipsis aria-hidden />
      </Button>
    </Kit.Trigger>
    <Kit.Portal>
      <Kit.Content align="end" sideOffset={4} collisionPadding={8} className={cn(MENU_PANEL, 'z-70 min-w-50')}>
        {children}
      </Kit.Content>
    </Kit.Portal>
  </Kit.Root>
);

export const OverflowMenuItem = ({
  icon,
  destructive,
  className,
  children,
  ...rest
}: Omit<ComponentProps<typeof Kit.Item>, 'asChild'> & Omit<MenuItemParts, 'hint'>) => (
  <Kit.Item className={cn(MENU_ITEM, 'h-8', destructive && DESTRUCTIVE_ITEM, className)} {...rest}>
    <MenuItemContent icon={icon} destructive={destructive}>
      {children}
    </MenuItemContent>
  </Kit.Item>
);

export const OverflowMenuSeparator = () => <Kit.Separator className={MENU_SEPARATOR} />;
