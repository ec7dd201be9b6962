// A menu that opens from a button.
import { DropdownMenu as Kit } from 'radix-ui';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { prefetchSwitchSnapshot } from '../view-host/overlay';
import { cn } from './class-names';
import {
  DESTRUCTIVE_ITEM,
  MENU_ITEM,
  MENU_LABEL,
  MENU_PANEL,
  MENU_SEPARATOR,
  MenuCheckMark,
  MenuItemContent,
  type MenuItemParts,
  useMenuLease,
  useMenuPanelStyle,
} from './menu-look';

export type DropdownMenuProps = {
  /** The one element that opens the menu. */
  trigger: ReactNode;
  children: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  sideOffset?: number;
  /** False for a menu that can never reach the area of the service. */
  occludesView?: boolean;
  onOpenChange?: (isOpen: boolean) => void;
  testId?: string;
};

export function DropdownMenu({ trigger, occludesView = true, onOpenChange, ...panel }: DropdownMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  const mustCover = useMenuLease(isOpen, occludesView);

  function change(next: boolean) {
    setIsOpen(next);
    onOpenChange?.(next);
  }

  return (
    <Kit.Root modal={false} open={isOpen} onOpenChange={change}>
      <Kit.Trigger asChild onPointerEnter={mustCover ? () => prefetchSwitchSnapshot() : undefined}>
        {trigger}
      </Kit.Trigger>
      <Kit.Portal>
        <Panel mustCover={mustCover} {...panel} />
      </Kit.Portal>
    </Kit.Root>
  );
}

type PanelProps = Omit<DropdownMenuProps, 'trigger' | 'occludesView' | 'onOpenChange'> & { mustCover: boolean };

function Panel({ mustCover, children, side = 'bottom', align = 'start', sideOffset = 6, testId }: PanelProps) {
  const style = useMenuPanelStyle(mustCover);
  return (
    <Kit.Content
      side={side}
      align={align}
      sideOffset={sideOffset}
      collisionPadding={8}
      data-testid={testId}
      className={MENU_PANEL}
      style={style}
    >
      {children}
    </Kit.Content>
  );
}

type ItemProps = Omit<ComponentProps<typeof Kit.Item>, 'asChild'> & MenuItemParts;

export function DropdownMenuItem({ icon, hint, destructive, className, children, ...rest }: ItemProps) {
  return (
    <Kit.Item className={cn(MENU_ITEM, destructive && DESTRUCTIVE_ITEM, className)} {...rest}>
      <MenuItemContent icon={icon} hint={hint} destructive={destructive}>
        {children}
      </MenuItemContent>
    </Kit.Item>
  );
}

type CheckItemProps = Omit<ComponentProps<typeof Kit.CheckboxItem>, 'asChild'> & { icon?: ReactNode };

export function DropdownMenuCheckItem({ icon, checked, className, children, ...rest }: CheckItemProps) {
  return (
    <Kit.CheckboxItem checked={checked} className={cn(MENU_ITEM, className)} {...rest}>
      <MenuItemContent icon={icon}>{children}</MenuItemContent>
      <MenuCheckMark isShown={checked === true} />
    </Kit.CheckboxItem>
  );
}

export const DropdownMenuSeparator = () => <Kit.Separator className={MENU_SEPARATOR} />;
export const DropdownMenuLabel = ({ children }: { children: ReactNode }) => (
  <Kit.Label className={MENU_LABEL}>{children}</Kit.Label>
);
