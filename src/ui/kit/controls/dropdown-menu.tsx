// A menu that opens from a button. menu.tsx has its items.
import { DropdownMenu as Kit } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { prefetchSwitchSnapshot } from '../../logic/view-host/overlay';
import { MenuPanel } from './menu';
import { changeMenu, useMenuLease } from './menu-lease';

export type DropdownMenuProps = {
  /** The one element that opens the menu. */
  trigger: ReactNode;
  children: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  sideOffset?: number;
  /** False for a menu that can never reach the area of the service, or lies over what hides it already. */
  occludesView?: boolean;
  onOpenChange?: (isOpen: boolean) => void;
  testId?: string;
};

export function DropdownMenu({
  trigger,
  side = 'bottom',
  align = 'start',
  sideOffset = 6,
  occludesView = true,
  onOpenChange,
  ...panel
}: DropdownMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  const mustCover = useMenuLease(isOpen, occludesView);

  function change(next: boolean) {
    setIsOpen(next);
    onOpenChange?.(next);
  }

  return (
    <Kit.Root modal={false} open={isOpen} onOpenChange={(next) => changeMenu(next, change)}>
      <Kit.Trigger asChild onPointerEnter={mustCover ? () => prefetchSwitchSnapshot() : undefined}>
        {trigger}
      </Kit.Trigger>
      <Kit.Portal>
        <MenuPanel mustCover={mustCover} side={side} align={align} sideOffset={sideOffset} {...panel} />
      </Kit.Portal>
    </Kit.Root>
  );
}
