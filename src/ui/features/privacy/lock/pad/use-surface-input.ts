// Connects a pad's machine to the page's keyboard, clipboard and focus.
import { type RefObject, useLayoutEffect, useMemo, useRef } from 'react';
import type { LockMethod } from '../../../../../shared/privacy/lock-status';
import type { PinPadMachine } from './pin-pad-machine';
import type { SurfaceLayer } from './surface-options';
import { type LockSurface, lockSurfaceStack, surfaceMayTakeFocus } from './surface-stack';

const BUTTONS = 'button, a, [role="button"], [role="switch"]';

export function useSurfaceInput(
  root: RefObject<HTMLElement | null>,
  { layer, method, machine }: { layer: SurfaceLayer; method: LockMethod; machine: PinPadMachine },
) {
  const input = useRef<HTMLInputElement>(null);
  const surface = useMemo(
    (): LockSurface => ({
      layer,
      root: () => root.current,
      key(event) {
        const target = event.target instanceof Element ? event.target : null;
        const ownInput = target === input.current;
        const surfaceButton = root.current?.contains(target?.closest(BUTTONS) ?? null) === true;
        const pressesButton = surfaceButton && event.key === ' ';
        if (method === 'password' && !ownInput && !pressesButton && event.key.length === 1 && machine.canType()) {
          input.current?.focus({ preventScroll: true }); // the character then lands there
          return false;
        }
        return machine.key(event, { ownInput, surfaceButton });
      },
      paste: (text) => machine.paste(text),
      escape: () => machine.escape(),
      ownsInput: (element) => element === input.current,
      focusInput() {
        if (surfaceMayTakeFocus(root.current, layer)) input.current?.focus({ preventScroll: true });
      },
    }),
    [root, layer, method, machine],
  );
  useLayoutEffect(() => lockSurfaceStack.register(surface), [surface]);
  return { input, surface };
}
