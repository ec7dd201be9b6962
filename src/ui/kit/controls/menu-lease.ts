// Menus lie over the page of a service, so they wait until it is covered.

import { MENU_LINGER_MS, useOverlayLease, useOverlayReady } from '../../logic/view-host/overlay';
import { useServiceViewShowing } from '../../state/store/selectors';

/** Hides the service below an open menu; answers whether a native page is there at all. */
export function useMenuLease(isOpen: boolean, mayCover = true): boolean {
  const mustCover = useServiceViewShowing() && mayCover;
  useOverlayLease(isOpen && mustCover, 'plain', MENU_LINGER_MS);
  return mustCover;
}

/** For a component that is mounted together with the menu's panel: the wait counts from then. */
export const useMenuPanelStyle = (mustCover: boolean) => ({ opacity: useOverlayReady(mustCover) ? undefined : 0 });

/** Covering a service can take the keyboard from the whole window for so long. */
const FOCUS_GAP_MS = 500;

/** For a menu's `onOpenChange`: it closes with the loss of the keyboard, unless the window has it back at once. */
export function changeMenu(isOpen: boolean, change: (isOpen: boolean) => void) {
  if (isOpen || document.hasFocus()) return change(isOpen);
  setTimeout(() => !document.hasFocus() && change(false), FOCUS_GAP_MS);
}
