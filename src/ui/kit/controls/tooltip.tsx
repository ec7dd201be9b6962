// A short explanation that appears beside a control. The window draws it, since it may reach over a service's page.
import { Slot } from 'radix-ui';
import {
  type AriaAttributes,
  type FocusEvent,
  isValidElement,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
} from 'react';
import type { NoticeArguments } from '../../../shared/bridge/message-types';
import { isFocusedQuietly } from '../../logic/view-host/quiet-focus';
import { getBridge, hasBridge } from '../../state/bridge/bridge';
import { createUiStore } from '../../state/store/ui-store';

const OPENS_AFTER_MS = 420;
/** From one control to the next there is no wait. */
const STAYS_QUICK_MS = 250;
const MODIFIER_KEYS = ['Shift', 'Control', 'Alt', 'Meta'];

/** At most one is open in the whole page. */
const useOpenTooltip = createUiStore<{ id: string | null }>({ id: null });
let lastClosedAt = Number.NEGATIVE_INFINITY;

function closeTooltip(id: string) {
  if (useOpenTooltip.getState().id !== id) return;
  lastClosedAt = performance.now();
  useOpenTooltip.setState({ id: null });
}

type WindowTooltip = NonNullable<NoticeArguments<'window:tooltip'>[0]>;
const showInWindow = (tooltip: WindowTooltip | null) => hasBridge() && getBridge().send('window:tooltip', tooltip);

type Look = {
  /** A name and what there is to say about it, or one sentence. */
  content: string | { title: string; lines: readonly string[] };
  side?: WindowTooltip['side'];
  align?: WindowTooltip['align'];
  sideOffset?: number;
  keys?: readonly string[];
};

export type TooltipProps = Look & {
  /** The one element it explains. */
  children: ReactNode;
  disabled?: boolean;
};

/** For screen readers. They would say twice what the control's name says, too, or what comes only with the focus. */
function describe(control: ReactNode, content: Look['content']) {
  const name = (isValidElement<AriaAttributes>(control) && control.props['aria-label']) || '';
  const lines = typeof content === 'string' ? [content] : content.lines;
  return lines.filter((line) => !name.includes(line)).join('. ') || undefined;
}

export function Tooltip({ children, disabled = false, ...look }: TooltipProps) {
  const id = useId();
  const isOpen = useOpenTooltip((state) => state.id === id) && !disabled;
  const trigger = useRef<HTMLElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isOver = useRef(false);
  const hasLostWindow = useRef(false);
  const isHeld = useRef(false); // it may be dragged, and its own tooltip would lie in the way

  const open = () => useOpenTooltip.setState({ id });
  function close() {
    clearTimeout(timer.current);
    closeTooltip(id);
  }
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      closeTooltip(id);
    },
    [id],
  );

  /** Not as soon as it is entered: a control may come to lie under a pointer that rests. */
  function onPointerMove({ pointerType }: PointerEvent) {
    if (pointerType === 'touch' || isOver.current || isHeld.current || disabled) return;
    isOver.current = true;
    const isQuick = performance.now() - lastClosedAt < STAYS_QUICK_MS;
    timer.current = setTimeout(open, isQuick ? 0 : OPENS_AFTER_MS);
  }

  function onPointerLeave() {
    isOver.current = false;
    close();
  }

  function onFocus({ currentTarget }: FocusEvent) {
    const isReturning = hasLostWindow.current;
    hasLostWindow.current = false;
    if (!isReturning && !disabled && !isHeld.current && !isFocusedQuietly(currentTarget)) open();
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
        aria-description={disabled ? undefined : describe(children, look.content)}
        onPointerMove={onPointerMove}
        onPointerLeave={onPointerLeave}
        onPointerDown={onPointerDown}
        onFocus={onFocus}
        onBlur={onBlur}
      >
        {children}
      </Slot.Root>
      {isOpen && trigger.current && <OpenTooltip id={id} trigger={trigger.current} {...look} />}
    </>
  );
}

const NO_KEYS: readonly string[] = [];
type OpenTooltipProps = Look & { id: string; trigger: HTMLElement };

function OpenTooltip({
  id,
  trigger,
  content,
  side = 'top',
  align = 'center',
  sideOffset: gap = 8,
  keys = NO_KEYS,
}: OpenTooltipProps) {
  const words = typeof content === 'string' ? { title: '', lines: [content] } : content;
  const look = JSON.stringify({ side, align, gap, keys, ...words } satisfies Omit<WindowTooltip, 'control'>);
  useEffect(() => {
    const { x, y, width, height } = trigger.getBoundingClientRect();
    showInWindow({ control: { x, y, width, height }, ...JSON.parse(look) });
  }, [trigger, look]);

  useEffect(() => {
    const close = () => closeTooltip(id);
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    const onPointerMove = ({ pointerType, clientX: x, clientY: y }: globalThis.PointerEvent) => {
      const { left, right, top, bottom } = trigger.getBoundingClientRect();
      const isOutside = x < left || x > right || y < top || y > bottom;
      if (isOutside && pointerType !== 'touch') close();
    };
    const onKeyDown = ({ key }: KeyboardEvent) => MODIFIER_KEYS.includes(key) || close();
    window.addEventListener('pointermove', onPointerMove, options);
    window.addEventListener('keydown', onKeyDown, options);
    window.addEventListener('scroll', close, options);
    document.documentElement.addEventListener('pointerleave', close, { signal: ending.signal }); // onto a service's page
    return () => {
      ending.abort();
      showInWindow(null);
    };
  }, [id, trigger]);
  return null;
}
