// A short explanation that appears beside a control. Over a service's page it first has that page covered.
import { Slot } from 'radix-ui';
import {
  type FocusEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import {
  MENU_LINGER_MS,
  prefetchSwitchSnapshot,
  useOverlayLease,
  useOverlayState,
} from '../../logic/view-host/overlay';
import { isFocusedQuietly } from '../../logic/view-host/quiet-focus';
import { beginTypeThrough, MODIFIER_KEYS } from '../../logic/view-host/type-through';
import { useAppStore } from '../../state/store/app-store';
import { isServiceViewShowing, useServiceViewShowing } from '../../state/store/selectors';
import { cn } from './class-names';
import { KeyCaps } from './key-caps';
import { type Align, resolveTooltipPlace, type Side } from './tooltip-place';

const OPENS_AFTER_MS = 420;
/** From one control to the next there is no wait. */
const STAYS_QUICK_MS = 250;

let lastClosedAt = Number.NEGATIVE_INFINITY;
let closeCurrent = () => {};

type BubbleOptions = {
  content: ReactNode;
  side?: Side;
  align?: Align;
  sideOffset?: number;
  /** The bubble may reach the area of the service. */
  occludesView?: boolean;
  keys?: readonly string[];
};

export type TooltipProps = BubbleOptions & {
  /** The one element it explains. */
  children: ReactNode;
  disabled?: boolean;
};

const isInside = (box: DOMRect, { clientX: x, clientY: y }: { clientX: number; clientY: number }) =>
  x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;

export function Tooltip({ children, disabled = false, ...options }: TooltipProps) {
  const id = useId();
  const [isWanted, setIsWanted] = useState(false);
  const trigger = useRef<HTMLElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isOver = useRef(false);
  const hasLostWindow = useRef(false);
  const isHeld = useRef(false); // it may be dragged, and its own tooltip would lie in the way
  const isOpen = isWanted && !disabled;
  useEffect(() => () => clearTimeout(timer.current), []);

  function close() {
    clearTimeout(timer.current);
    if (isOpen) lastClosedAt = performance.now();
    setIsWanted(false);
  }

  function onPointerEnter() {
    isOver.current = false; // its last leave may have been one of those below
    if (options.occludesView && !disabled && isServiceViewShowing()) prefetchSwitchSnapshot();
  }

  /** Not as soon as it is entered: a control may come to lie under a pointer that rests. */
  function onPointerMove({ pointerType }: PointerEvent) {
    if (pointerType === 'touch' || isOver.current || isHeld.current || disabled) return;
    isOver.current = true;
    const isQuick = performance.now() - lastClosedAt < STAYS_QUICK_MS;
    timer.current = setTimeout(() => setIsWanted(true), isQuick ? 0 : OPENS_AFTER_MS);
  }

  function onPointerLeave(event: PointerEvent) {
    // Covering the service makes the browser report a leave although the pointer has not moved.
    if (isInside(event.currentTarget.getBoundingClientRect(), event)) return;
    isOver.current = false;
    close();
  }

  function onFocus({ currentTarget }: FocusEvent) {
    const isReturning = hasLostWindow.current;
    hasLostWindow.current = false;
    if (!isReturning) setIsWanted(!disabled && !isHeld.current && !isFocusedQuietly(currentTarget));
  }

  function onBlur({ currentTarget }: FocusEvent) {
    // Still the active element: the focus went to a service's page or another window, and comes back by itself.
    hasLostWindow.current = currentTarget.contains(document.activeElement);
    close();
  }

  function onPointerDown() {
    isHeld.current = true;
    close();
    const hold = new AbortController();
    const release = () => {
      isHeld.current = false;
      hold.abort();
    };
    window.addEventListener('pointerup', release, hold);
    window.addEventListener('pointercancel', release, hold);
  }

  return (
    <>
      <Slot.Root
        ref={trigger}
        aria-describedby={isOpen ? id : undefined}
        onPointerEnter={onPointerEnter}
        onPointerMove={onPointerMove}
        onPointerLeave={onPointerLeave}
        onPointerDown={onPointerDown}
        onFocus={onFocus}
        onBlur={onBlur}
      >
        {children}
      </Slot.Root>
      {isOpen && trigger.current && <Bubble id={id} trigger={trigger.current} close={close} {...options} />}
    </>
  );
}

type BubbleProps = BubbleOptions & { id: string; trigger: HTMLElement; close: () => void };

function Bubble({
  id,
  trigger,
  close,
  content,
  side = 'top',
  align = 'center',
  sideOffset = 8,
  occludesView = false,
  keys = [],
}: BubbleProps) {
  const bubble = useRef<HTMLDivElement>(null);
  const isClosedByKey = useRef(false);
  const mustCover = useServiceViewShowing() && occludesView;
  const isOverlayReady = useOverlayState((overlay) => overlay.ready);

  useEffect(() => (mustCover ? beginTypeThrough() : undefined), [mustCover]); // before the lease takes the keyboard
  // After a key press the page of the service must be back at once: the next keys may be meant for it.
  useOverlayLease(mustCover, 'plain', MENU_LINGER_MS, () => isClosedByKey.current);

  useLayoutEffect(() => {
    if (!bubble.current) return;
    const size = { width: bubble.current.offsetWidth, height: bubble.current.offsetHeight };
    const room = { width: window.innerWidth, height: window.innerHeight };
    const wish = { side, align, gap: sideOffset };
    const { left, top } = resolveTooltipPlace(trigger.getBoundingClientRect(), size, room, wish);
    bubble.current.style.translate = `${Math.round(left)}px ${Math.round(top)}px`;
  });

  const closeNow = useRef(close);
  closeNow.current = close;
  // The keys that open another service may go to the page of this one, and are not heard here.
  const activeId = useAppStore((state) => state.activeId);
  const openedOver = useRef(activeId);
  useEffect(() => {
    if (activeId === openedOver.current) return;
    isClosedByKey.current = true;
    closeNow.current();
  }, [activeId]);

  useEffect(() => {
    const closeThis = () => closeNow.current();
    closeCurrent();
    closeCurrent = closeThis;
    const onPointerMove = (event: globalThis.PointerEvent) => {
      if (event.pointerType !== 'touch' && !isInside(trigger.getBoundingClientRect(), event)) closeThis();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (MODIFIER_KEYS.includes(event.key)) return;
      isClosedByKey.current = true;
      closeThis();
    };
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    window.addEventListener('pointermove', onPointerMove, options);
    window.addEventListener('keydown', onKeyDown, options);
    window.addEventListener('scroll', closeThis, options);
    document.documentElement.addEventListener('pointerleave', closeThis, { signal: ending.signal }); // onto a native page
    return () => {
      ending.abort();
      if (closeCurrent === closeThis) closeCurrent = () => {};
    };
  }, [trigger]);

  return createPortal(
    <div
      ref={bubble}
      id={id}
      role="tooltip"
      className={cn('pointer-events-none fixed top-0 left-0 z-60', mustCover && !isOverlayReady && 'invisible')}
    >
      <div className="flex max-w-70 animate-menu-in items-center gap-2 rounded-md bg-raised px-2.5 py-1.5 text-caption text-foreground shadow-menu">
        {content}
        {keys.length > 0 && <KeyCaps keys={keys} />}
      </div>
    </div>,
    document.body,
  );
}
