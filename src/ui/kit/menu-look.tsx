// What the two kinds of menu share: their look, and the wait until the service below them is covered.
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useServiceViewShowing } from '../actions/selectors';
import { MENU_LINGER_MS, useOverlayLease, useOverlayReady } from '../view-host/overlay';
import { cn } from './class-names';

export const MENU_PANEL = cn(
  'z-60 max-h-(--radix-popper-available-height) min-w-55 animate-menu-in overflow-y-auto rounded-lg bg-raised p-1 text-body-sm shadow-menu outline-none',
  'origin-(--radix-popper-transform-origin) data-[state=closed]:animate-menu-out',
);

export const MENU_ITEM = cn(
  'flex h-menu-item cursor-default select-none items-center gap-2.5 rounded-sm px-2 text-[13px] text-foreground outline-none',
  'data-[highlighted]:bg-hover data-[state=open]:bg-hover data-[disabled]:opacity-40 [&_svg]:size-4 [&_svg]:shrink-0',
);

export const MENU_SEPARATOR = 'mx-1 my-1 h-px bg-line';
export const MENU_LABEL = 'truncate px-2 pt-2 pb-1 text-micro font-medium text-subtle';

export const DESTRUCTIVE_ITEM = 'text-danger data-[highlighted]:bg-danger-soft';

export type MenuItemParts = { icon?: ReactNode; hint?: ReactNode; destructive?: boolean };

export function MenuItemContent({ icon, hint, destructive, children }: MenuItemParts & { children?: ReactNode }) {
  return (
    <>
      {icon && <span className={cn('shrink-0', destructive ? 'text-danger' : 'text-muted')}>{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {hint && <span className="ml-4 shrink-0 text-micro text-subtle">{hint}</span>}
    </>
  );
}

export const MenuCheckMark = ({ isShown = true }: { isShown?: boolean }) => (
  <Check aria-hidden className={cn('text-accent-text', !isShown && 'invisible')} />
);

/** Hides the service below an open menu; answers whether a native page is there at all. */
export function useMenuLease(isOpen: boolean, mayCover = true): boolean {
  const mustCover = useServiceViewShowing() && mayCover;
  useOverlayLease(isOpen && mustCover, 'plain', MENU_LINGER_MS);
  return mustCover;
}

/** For a component that is mounted together with the menu's panel: the wait counts from then. */
export const useMenuPanelStyle = (mustCover: boolean) => ({ opacity: useOverlayReady(mustCover) ? undefined : 0 });
