// Sends what is typed anywhere in the page to the unlock pad on top, so that nobody has to click it first.
import { SURFACE_LAYERS, type SurfaceLayer } from './surface-options';

export type LockSurface = {
  layer: SurfaceLayer;
  root(): HTMLElement | null;
  // These three answer whether they took it.
  key(event: KeyboardEvent): boolean;
  paste(text: string): boolean;
  escape(): boolean;
  ownsInput(element: Element): boolean;
  focusInput(): void;
};

const NOT_FOR_TEXT = ['checkbox', 'radio', 'button', 'submit', 'reset', 'range', 'color', 'file', 'image'];

let surfaces: readonly LockSurface[] = [];
let listening: AbortController | null = null;

const rankOf = (layer: SurfaceLayer) => SURFACE_LAYERS.indexOf(layer);

const isVisible = (root: HTMLElement | null) =>
  root?.isConnected === true && !root.closest('[aria-hidden="true"], [inert]') && root.checkVisibility?.() !== false;

const topmost = (): LockSurface | undefined =>
  surfaces
    .filter(({ root }) => isVisible(root()))
    .sort((a, b) => rankOf(a.layer) - rankOf(b.layer))
    .at(-1);

function isForTextField({ target }: Event): boolean {
  if (!(target instanceof Element)) return false;
  const field = target.closest('input, textarea, select, [contenteditable=""], [contenteditable="true"]');
  if (!field || (field instanceof HTMLInputElement && NOT_FOR_TEXT.includes(field.type))) return false;
  return !surfaces.some(({ ownsInput }) => ownsInput(field));
}

const isFree = (event: Event) => !event.defaultPrevented && !isForTextField(event);
const isPlainKey = (event: KeyboardEvent) =>
  isFree(event) && !(event.isComposing || event.ctrlKey || event.metaKey || event.altKey);

/** It first clears a typed secret, before a dialog around the pad can close for it. */
function onEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || !isPlainKey(event) || !topmost()?.escape()) return;
  event.preventDefault();
  event.stopPropagation();
}

function onKey(event: KeyboardEvent) {
  if (event.key === 'Escape' || !isPlainKey(event) || event.getModifierState('AltGraph')) return;
  if (topmost()?.key(event)) event.preventDefault();
}

function onPaste(event: ClipboardEvent) {
  if (isFree(event) && topmost()?.paste(event.clipboardData?.getData('text') ?? '')) event.preventDefault();
}

function listen() {
  const controller = new AbortController();
  const { signal } = controller;
  window.addEventListener('keydown', onEscape, { capture: true, signal });
  window.addEventListener('keydown', onKey, { signal });
  window.addEventListener('paste', onPaste, { signal });
  window.addEventListener('focus', () => topmost()?.focusInput(), { signal });
  return controller;
}

export const lockSurfaceStack = Object.freeze({
  topmost,
  register(surface: LockSurface): () => void {
    surfaces = [...surfaces, surface];
    listening ??= listen();
    return () => {
      surfaces = surfaces.filter((other) => other !== surface);
      if (surfaces.length > 0) return;
      listening?.abort();
      listening = null;
    };
  },
});

/** A pad in the place of a service never takes the focus from other controls of the window. */
export function surfaceMayTakeFocus(root: HTMLElement | null, layer: SurfaceLayer): boolean {
  const focused = document.activeElement;
  if (!root) return false;
  if (!focused || root.contains(focused) || focused.contains(root)) return true;
  const holder = surfaces.find((surface) => surface.root()?.contains(focused));
  return holder ? rankOf(holder.layer) <= rankOf(layer) : layer !== 'panel';
}
