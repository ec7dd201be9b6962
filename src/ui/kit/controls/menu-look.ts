// The look of what is picked from a list: the items of menus and of select fields.
import { cn } from './class-names';

export const MENU_ITEM = cn(
  'flex h-menu-item cursor-default select-none items-center gap-2.5 rounded-sm px-2 text-[13px] text-foreground outline-none',
  'data-[highlighted]:bg-hover data-[state=open]:bg-hover data-[disabled]:opacity-40 [&>svg]:size-4 [&>svg]:shrink-0',
);

/** All texts of a list begin at the same place, whether a drawing or a small tile stands before them. */
export const MENU_ICON = 'flex w-4.5 shrink-0 justify-center text-muted [&>svg]:size-4';

export const MENU_SEPARATOR = 'mx-1 my-1 h-px bg-line';
