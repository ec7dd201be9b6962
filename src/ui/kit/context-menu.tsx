// A menu at the pointer, and what it is made of. `ContextMenuArea` opens it.
import { ChevronRight } from 'lucide-react';
import { ContextMenu as Kit } from 'radix-ui';
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { cn } from './class-names';
import type { MenuPoint } from './context-menu-area';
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

export type ContextMenuProps = {
  /** It opens here, and anew with every new point. */
  point: MenuPoint;
  children: ReactNode;
  testId?: string;
};

export function ContextMenu({ point, children, testId }: ContextMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  const mustCover = useMenuLease(isOpen);
  const opener = useRef<HTMLSpanElement>(null);

  // The kit opens the menu only where it is asked for it with the mouse.
  useEffect(() => {
    const asked = { bubbles: true, cancelable: true, clientX: point.x, clientY: point.y };
    opener.current?.dispatchEvent(new MouseEvent('contextmenu', asked));
  }, [point]);

  return (
    <Kit.Root modal={false} onOpenChange={setIsOpen}>
      <Kit.Trigger ref={opener} hidden />
      <Kit.Portal>
        <Panel mustCover={mustCover} testId={testId}>
          {children}
        </Panel>
      </Kit.Portal>
    </Kit.Root>
  );
}

function Panel({ mustCover, testId, children }: { mustCover: boolean; testId?: string; children: ReactNode }) {
  const style = useMenuPanelStyle(mustCover);
  return (
    <Kit.Content collisionPadding={8} data-testid={testId} className={MENU_PANEL} style={style}>
      {children}
    </Kit.Content>
  );
}

type ItemProps = Omit<ComponentProps<typeof Kit.Item>, 'asChild'> & MenuItemParts;

export function MenuItem({ icon, hint, destructive, className, children, ...rest }: ItemProps) {
  return (
    <Kit.Item className={cn(MENU_ITEM, destructive && DESTRUCTIVE_ITEM, className)} {...rest}>
      <MenuItemContent icon={icon} hint={hint} destructive={destructive}>
        {children}
      </MenuItemContent>
    </Kit.Item>
  );
}

type CheckItemProps = Omit<ComponentProps<typeof Kit.CheckboxItem>, 'asChild'> & { icon?: ReactNode };

export function ContextMenuCheckItem({ icon, checked, className, children, ...rest }: CheckItemProps) {
  return (
    <Kit.CheckboxItem checked={checked} className={cn(MENU_ITEM, className)} {...rest}>
      <MenuItemContent icon={icon}>{children}</MenuItemContent>
      {checked === true && <MenuCheckMark />}
    </Kit.CheckboxItem>
  );
}

export type ContextMenuSubProps = {
  icon?: ReactNode;
  label: ReactNode;
  children: ReactNode;
  disabled?: boolean;
  testId?: string;
};

export function ContextMenuSub({ icon, label, children, disabled, testId }: ContextMenuSubProps) {
  return (
    <Kit.Sub>
      <Kit.SubTrigger disabled={disabled} data-testid={testId} className={MENU_ITEM}>
        <MenuItemContent icon={icon}>{label}</MenuItemContent>
        <ChevronRight aria-hidden className="text-subtle" />
      </Kit.SubTrigger>
      <Kit.Portal>
        <Kit.SubContent sideOffset={6} collisionPadding={8} className={cn(MENU_PANEL, 'min-w-50')}>
          {children}
        </Kit.SubContent>
      </Kit.Portal>
    </Kit.Sub>
  );
}

export const MenuSeparator = () => <Kit.Separator className={MENU_SEPARATOR} />;
export const MenuLabel = ({ children }: { children: ReactNode }) => (
  <Kit.Label className={MENU_LABEL}>{children}</Kit.Label>
);
