// Where the keyboard focus goes when a dialog or panel closes.

import { anyDialogOpen, takeFocusReturn, useDialogStore } from '../../logic/dialogs/dialog-store';
import { OVERLAY_LINGER_MS } from '../../logic/view-host/overlay';
import { focusQuietly } from '../../logic/view-host/quiet-focus';

const isUsable = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && element !== document.body && element.isConnected && !element.matches(':disabled');

const isInert = (element: Element) => element.closest('[inert]') !== null;

/** Ends the wait for an element whose surroundings stay inert. */
const GIVE_UP_AFTER_MS = OVERLAY_LINGER_MS + 400;

function focusOnceReachable(element: HTMLElement) {
  const deadline = performance.now() + GIVE_UP_AFTER_MS;
  requestAnimationFrame(function look() {
    const focused = document.activeElement;
    const isTakenElsewhere = focused !== null && focused !== document.body && focused !== element;
    if (isTakenElsewhere || !isUsable(element) || performance.now() > deadline) return;
    if (isInert(element)) requestAnimationFrame(look);
    else focusQuietly(element);
  });
}

/** A menu is gone when the dialog that it has opened closes: what opened the menu gets the focus then. */
export function beforeMenu(focused: Element | null): Element | null {
  const menu = focused?.closest<HTMLElement>('[role=menu]');
  return menu ? document.getElementById(menu.dataset['opener'] ?? menu.getAttribute('aria-labelledby') ?? '') : focused;
}

/** For a dialog's frame. Answers false when nobody is left to take the focus, so that the kit decides. */
export function returnDialogFocus(opener: Element | null): boolean {
  const candidates = [opener, takeFocusReturn()].filter(isUsable);
  const reachable = candidates.find((element) => !isInert(element));
  if (reachable) focusQuietly(reachable);
  else if (candidates[0]) focusOnceReachable(candidates[0]);
  return candidates.length > 0;
}

/**
 * For panels that are not dialogs. Does nothing while the user is somewhere else already, or while a dialog is open.
 * While another native page is open, only a field gets the focus back: there the user was writing. Answers the element
 * that has the focus now.
 */
export function returnFocus(
  trigger: Element | null,
  fallback: () => Element | null = () => null,
  isPagePanelOpen = () => false,
): HTMLElement | null {
  const remembered = takeFocusReturn();
  const focused = document.activeElement;
  if (focused !== null && focused !== document.body) return null;
  if (isUsable(trigger) && trigger.closest('[role=dialog]')) {
    focusQuietly(trigger); // the panel lay above a dialog, which comes to light again
    return trigger;
  }
  const isField = trigger?.matches('input, textarea, [contenteditable]') ?? false;
  if (anyDialogOpen(useDialogStore.getState()) || (isPagePanelOpen() && !isField)) return null;
  const canTake = (element: Element | null): element is HTMLElement => isUsable(element) && !isInert(element);
  const target = [trigger, remembered].find(canTake) ?? fallback();
  if (!canTake(target)) return null;
  focusQuietly(target);
  return target;
}

/** What was chosen in a panel that closes may have given the focus away already, for example to a field. */
export function isFocusFree(closing: Element): boolean {
  const focused = document.activeElement;
  return focused === null || focused === document.body || closing.contains(focused);
}

export function leaveFocusElsewhere(event: Event) {
  if (!isFocusFree(event.currentTarget as Element)) event.preventDefault();
}
