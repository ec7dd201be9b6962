// What every menu is made of, whether it opens from a button (dropdown-menu.tsx) or at the pointer (context-menu.tsx).
import { Check, ChevronRight } from 'lucide-react';
import { DropdownMenu as Kit } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from './class-names';
import { useMenuPanelStyle } from './menu-lease';
import { MENU_ICON, MENU_ITEM, MENU_SEPARATOR } from './menu-look';

const PANEL = cn(
  'z-60 max-h-(--radix-popper-available-height) min-w-55 animate-menu-in overflow-y-auto rounded-lg bg-raised p-1 text-body-sm shadow-menu outline-none',
  'origin-(--radix-popper-transform-origin) data-[state=closed]:animate-menu-out',
);

export type MenuPanelProps = Omit<ComponentProps<typeof Kit.Content>, 'asChild' | 'className' | 'style'> & {
  /** It must not be seen before the service below it is covered. */
  mustCover: boolean;
  testId?: string | undefined;
};

export const MenuPanel = ({ mustCover, testId, ...rest }: MenuPanelProps) => (
  <Kit.Content
    collisionPadding={8}
    data-testid={testId}
    className={PANEL}
    style={useMenuPanelStyle(mustCover)}
    {...rest}
  />
);

const Content = ({ icon, children }: { icon?: ReactNode; children?: ReactNode }) => (
  <>
    {icon && <span className={MENU_ICON}>{icon}</span>}
    <span className="min-w-0 flex-1 truncate">{children}</span>
  </>
);

export type MenuItemProps = Omit<ComponentProps<typeof Kit.Item>, 'asChild' | 'className'> & {
  icon?: ReactNode;
  /** At the right edge, for example the keys that do the same. */
  hint?: ReactNode;
  destructive?: boolean;
};

export const MenuItem = ({ icon, hint, destructive, children, ...rest }: MenuItemProps) => (
  <Kit.Item
    className={cn(
      MENU_ITEM,
      destructive && 'text-danger data-[highlighted]:bg-danger-soft [&>span]:text-danger', // its icon too
    )}
    {...rest}
  >
    <Content icon={icon}>{children}</Content>
    {hint && <span className="ml-4 shrink-0 text-micro text-subtle">{hint}</span>}
  </Kit.Item>
);

export type MenuCheckItemProps = Omit<ComponentProps<typeof Kit.CheckboxItem>, 'asChild' | 'className'> & {
  icon?: ReactNode;
};

export const MenuCheckItem = ({ icon, checked, children, ...rest }: MenuCheckItemProps) => (
  <Kit.CheckboxItem checked={checked} className={MENU_ITEM} {...rest}>
    <Content icon={icon}>{children}</Content>
    <Check aria-hidden className={cn('text-accent-text', checked !== true && 'invisible')} />
  </Kit.CheckboxItem>
);

export type MenuSubProps = {
  icon?: ReactNode;
  label: ReactNode;
  children: ReactNode;
  disabled?: boolean;
  testId?: string;
};

export const MenuSub = ({ icon, label, children, disabled, testId }: MenuSubProps) => (
  <Kit.Sub>
    <Kit.SubTrigger disabled={disabled} data-testid={testId} className={MENU_ITEM}>
      <Content icon={icon}>{label}</Content>
      <ChevronRight aria-hidden className="text-subtle" />
    </Kit.SubTrigger>
    <Kit.Portal>
      <Kit.SubContent sideOffset={6} collisionPadding={8} className={cn(PANEL, 'min-w-50')}>
        {children}
      </Kit.SubContent>
    </Kit.Portal>
  </Kit.Sub>
);

export const MenuSeparator = () => <Kit.Separator className={MENU_SEPARATOR} />;
export const MenuLabel = ({ children }: { children: ReactNode }) => (
  <Kit.Label className="truncate px-2 pt-2 pb-1 font-medium text-micro text-subtle">{children}</Kit.Label>
);
