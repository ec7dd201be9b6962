// Tells the core whether this page has the cursor. It only tells: the core decides whose the keyboard is.
import { createEndings } from '../../../shared/base/endings';
import type { UiBridge } from '../../../shared/bridge/ui-bridge';
import { useAppStore } from '../../state/store/app-store';
import { anyDialogOpen, useDialogStore } from '../dialogs/dialog-store';
import { useSwitchView } from './page-switch';
import { focusQuietly, isFocusedQuietly } from './quiet-focus';

const NOT_FOR_TEXT = ['checkbox', 'radio', 'button', 'submit', 'reset', 'range', 'color'];
const LONG_PRESS_MS = 150;
/** The core keeps keys back only so long that this comes in time. */
const STILL_HELD_MS = 3_000;
const LAYERS = '[role=dialog],[role=alertdialog],[role=menu]';

const isTextField = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLInputElement
    ? !NOT_FOR_TEXT.includes(element.type)
    : element instanceof HTMLTextAreaElement ||
      element instanceof HTMLSelectElement ||
      (element instanceof HTMLElement && element.isContentEditable);

let openLayers = 0;
/** They have the cursor, but no ear for the Escape key yet. */
let deafLayers = 0;
/** The control that the person reached with the keyboard: a ring shows it. */
let ringed: Element | null = null;
/** Also while the switch to it has only begun. */
const serviceInFront = () => useSwitchView.getState().to ?? useAppStore.getState().activeId;

/** Where the person was writing when the first dialog opened, and beside which service. */
let interrupted: { field: HTMLElement; serviceId: string | null } | null = null;
let isPressed = false;
/** Something is being dragged, which the Escape key must reach. */
let isHeld = false;
let holdTimer: ReturnType<typeof setTimeout> | undefined;
let isTold = true;
let lastQuestion = 0;
let send: (question: number, hasLayer: boolean, hasCursor: boolean, isHeld: boolean) => void = () => {};

const hasLayer = () => isHeld || openLayers > 0 || anyDialogOpen(useDialogStore.getState());

function hasCursor(): boolean {
  if (isHeld) return true;
  const focused = document.activeElement;
  if (!focused || focused === document.body) return false;
  const layer = focused.closest<HTMLElement>(LAYERS);
  if (layer) return deafLayers === 0 && layer.dataset['state'] !== 'closed'; // it fades away
  // A dialog may still be loading its code.
  return !anyDialogOpen(useDialogStore.getState()) && (isTextField(focused) || focused === ringed);
}

function tell() {
  isTold = true;
  send(lastQuestion, hasLayer(), hasCursor(), isHeld);
}

function tellHeld() {
  isHeld = true;
  tell();
  holdTimer = setTimeout(tellHeld, STILL_HELD_MS);
}

/** The field has the cursor again as soon as nothing lies over it, though what did may still fade away. */
function layerEnded() {
  if (!hasLayer()) {
    // A dialog may have led to another service.
    if (interrupted?.serviceId === serviceInFront()) focusQuietly(interrupted.field);
    interrupted = null;
  }
  tell();
}

/** Once the page has dealt with what is happening just now, and the mouse button is up again. */
function tellCursorSoon() {
  if (!isTold) return;
  isTold = false;
  setTimeout(() => {
    isTold = true;
    if (!isPressed || isHeld) tell();
  });
}

/** For a dialog or menu that needs the keyboard; the answer tells that it has closed. */
export function noteLayer(): () => void {
  openLayers++;
  queueMicrotask(tell);
  return () => {
    openLayers--;
    queueMicrotask(layerEnded); // another one may open in its place
  };
}

/** For a dialog that gets its cursor before it hears keys; the answer tells that it does. */
export function noteDeafLayer(): () => void {
  let isDeaf = true;
  deafLayers++;
  return () => {
    if (!isDeaf) return;
    isDeaf = false;
    deafLayers--;
    tellCursorSoon();
  };
}

/** Called once while the page starts. */
export function watchCursor(bridge: Pick<UiBridge, 'send' | 'on'>) {
  send = (...facts) => bridge.send('view:cursor', ...facts);
  const listening = new AbortController();
  const listen = (type: string, listener: (event: Event) => void) =>
    window.addEventListener(type, listener, { capture: true, signal: listening.signal });

  listen('focusin', ({ target }) => {
    if (target instanceof Element && !isFocusedQuietly(target))
      ringed = target.matches(':focus-visible') ? target : null;
    tellCursorSoon();
  });
  listen('focusout', tellCursorSoon);
  listen('focus', ({ target }) => target === window && tellCursorSoon());
  listen('keydown', (event) => (event as KeyboardEvent).key.length > 1 && tellCursorSoon()); // no text
  listen('pointerdown', () => {
    isPressed = true; // whatever this begins must not lose the keyboard
    ringed = null; // it may have come back with the focus of the window, which the click has brought
    clearTimeout(holdTimer); // a second button
    holdTimer = setTimeout(tellHeld, LONG_PRESS_MS);
  });
  for (const end of ['pointerup', 'pointercancel', 'dragend', 'blur']) {
    listen(end, ({ target }) => {
      if (end === 'blur' && target !== window) return;
      isPressed = false;
      isHeld = false;
      clearTimeout(holdTimer);
      // A dialog that has yet to set its cursor needs the focus back: without it the page would never hear of that cursor.
      if (end !== 'blur' || hasLayer()) tellCursorSoon();
    });
  }
  return createEndings([
    () => listening.abort(),
    useDialogStore.subscribe((now, before) => {
      if (anyDialogOpen(now) === anyDialogOpen(before)) return;
      const field = document.activeElement;
      const serviceId = serviceInFront();
      if (anyDialogOpen(now)) interrupted = isTextField(field) ? { field, serviceId } : null;
      tell();
    }),
    bridge.on('view:cursorAsked', ({ question, isLeft }) => {
      lastQuestion = question;
      if (isLeft && !hasLayer() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
      tellCursorSoon();
    }),
  ]).endAll;
}
