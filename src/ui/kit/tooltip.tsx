// A short explanation that appears beside a control. Over a service's page it first has that page covered.
import { Tooltip as Kit } from 'radix-ui';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useServiceViewShowing } from '../actions/selectors';
import { MENU_LINGER_MS, prefetchSwitchSnapshot, useOverlayLease, useOverlayState } from '../view-host/overlay';
import { isFocusedQuietly } from '../view-host/quiet-focus';
import { cn } from './class-names';
import { KeyCaps } from './key-caps';

const MODIFIER_KEYS = ['Shift', 'Control', 'Alt', 'Meta'];

/** Once, around the whole application. */
export const TooltipProvider = ({ children }: { children: ReactNode }) => (
  <Kit.Provider delayDuration={420} skipDelayDuration={250} disableHoverableContent>
    {children}
  </Kit.Provider>
);

export type TooltipProps = {
  content: ReactNode;
  /** The one element it explains. */
  children: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  sideOffset?: number;
  /** The bubble may reach the area of the service. */
  occludesView?: boolean;
  keys?: readonly string[];
  disabled?: boolean;
};

const isInside = (box: DOMRect, { clientX: x, clientY: y }: { clientX: number; clientY: number }) =>
  x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;

export function Tooltip({
  content,
  children,
  side = 'top',
  align = 'center',
  sideOffset = 8,
  occludesView = false,
  keys,
  disabled = false,
}: TooltipProps) {
  const [isOpen, setIsOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const isClosedByKey = useRef(false);
  const isPressed = useRef(false);
  const mustCover = useServiceViewShowing() && occludesView && !disabled;
  const isOverlayReady = useOverlayState((overlay) => overlay.ready);

  // After a key press the page of the service must be back at once: the next keys may be meant for it.
  useOverlayLease(isOpen && mustCover, 'plain', MENU_LINGER_MS, () => isClosedByKey.current);

  useEffect(() => {
    if (disabled) setIsOpen(false);
  }, [disabled]);

  useEffect(() => {
    if (!isOpen) return;
    isClosedByKey.current = false;
    const close = () => setIsOpen(false);
    const onPointerMove = (event: PointerEvent) => {
      if (event.pointerType === 'touch' || !trigger.current) return;
      if (!isInside(trigger.current.getBoundingClientRect(), event)) close();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (MODIFIER_KEYS.includes(event.key)) return;
      isClosedByKey.current = true;
      close();
    };
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    window.addEventListener('pointermove', onPointerMove, options);
    window.addEventListener('keydown', onKeyDown, options);
    document.documentElement.addEventListener('pointerleave', close, { signal: ending.signal }); // onto a native page
    return () => ending.abort();
  }, [isOpen]);

  return (
    // Not while the element is held: it may be dragged, and its own tooltip would lie in the way.
    <Kit.Root open={isOpen} onOpenChange={(next) => setIsOpen(next && !isPressed.current && !disabled)}>
      <Kit.Trigger
        asChild
        ref={trigger}
        onPointerEnter={mustCover ? () => prefetchSwitchSnapshot() : undefined}
        onPointerDown={() => {
          isPressed.current = true;
          const release = () => {
            isPressed.current = false;
          };
          window.addEventListener('pointerup', release, { once: true });
          window.addEventListener('pointercancel', release, { once: true });
        }}
        onPointerLeave={(event) => {
          // Covering the service makes the browser report a leave although the pointer has not moved.
          if (isInside(event.currentTarget.getBoundingClientRect(), event)) event.preventDefault();
        }}
        onFocus={(event) => {
          if (isFocusedQuietly(event.currentTarget)) event.preventDefault();
        }}
      >
        {children}
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Content
          side={side}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={8}
          className={cn(
            'pointer-events-none z-60 flex max-w-70 animate-menu-in items-center gap-2 rounded-md bg-raised px-2.5 py-1.5 text-caption text-foreground shadow-menu',
            'origin-(--radix-tooltip-content-transform-origin)',
            mustCover && !isOverlayReady && 'invisible',
          )}
        >
          {content}
          {keys && keys.length > 0 && <KeyCaps keys={keys} />}
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
