// A small "i" that opens an explanation. Unlike a tooltip it is opened by a press, so it works by touch and is read out.
import { Info } from 'lucide-react';
import { type ReactNode, type RefObject, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { MENU_LINGER_MS, useOverlayLease, useOverlayState } from '../../logic/view-host/overlay';
import { useServiceViewShowing } from '../../state/store/selectors';
import { createUiStore } from '../../state/store/ui-store';
import { useTranslator } from '../../texts/ui-translator';
import { cn } from './class-names';
import { type Box, resolveInfoTipPlace, resolveInfoTipWidth } from './info-tip-placement';

/** At most one is open in the whole page. */
const useOpenTip = createUiStore<{ id: string | null }>({ id: null });
export const closeInfoTips = () => useOpenTip.setState({ id: null });
const closeTip = (id: string) => useOpenTip.setState((state) => (state.id === id ? { id: null } : state));

const MAX_SCROLL_PX = 2;

/** What it explains, for screen readers: as a text, or the id of the element that says it. */
type Subject = { label: string; labelledBy?: undefined } | { label?: undefined; labelledBy: string };
export type InfoTipProps = Subject & { content: ReactNode; testId?: string; className?: string };

export function InfoTip({ content, label, labelledBy, testId, className }: InfoTipProps) {
  const { t } = useTranslator();
  const id = useId();
  const isOpen = useOpenTip((state) => state.id === id);
  const button = useRef<HTMLButtonElement>(null);
  const [container, setContainer] = useState<HTMLElement | null>(null);
  const info = `${t('common.info')}:`;

  useEffect(() => () => closeTip(id), [id]);

  function toggle() {
    if (isOpen) return closeTip(id);
    setContainer(button.current?.closest<HTMLElement>('[role="dialog"], [role="alertdialog"]') ?? document.body);
    useOpenTip.setState({ id });
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        data-info-tip
        data-state={isOpen ? 'open' : 'closed'}
        data-testid={testId}
        aria-expanded={isOpen}
        aria-label={label && `${info} ${label}`}
        aria-labelledby={labelledBy && `${id}-info ${labelledBy}`}
        onClick={toggle}
        className={cn(
          'no-drag inline-flex size-5 shrink-0 items-center justify-center rounded-full text-subtle transition-colors duration-150',
          'hover:bg-hover hover:text-foreground data-[state=open]:bg-accent-soft data-[state=open]:text-accent-text',
          className,
        )}
      >
        <Info aria-hidden className="size-3.5" />
      </button>
      {labelledBy && (
        <span id={`${id}-info`} hidden>
          {info}
        </span>
      )}
      <span role="status" className="sr-only">
        {isOpen && content}
      </span>
      {isOpen &&
        container &&
        createPortal(
          <Bubble button={button} container={container} close={() => closeTip(id)}>
            {content}
          </Bubble>,
          container,
        )}
    </>
  );
}

type BubbleProps = {
  button: RefObject<HTMLButtonElement | null>;
  container: HTMLElement;
  close: () => void;
  children: ReactNode;
};

function Bubble({ button, container, close, children }: BubbleProps) {
  const bubble = useRef<HTMLDivElement>(null);
  const origin = useRef<HTMLSpanElement>(null);
  const [place, setPlace] = useState<{ left: number; top: number; width: number; side: string } | null>(null);
  const isInDialog = container !== document.body;
  const mustCover = useServiceViewShowing() && !isInDialog; // a dialog has already covered the service
  const isOverlayReady = useOverlayState((overlay) => overlay.ready);
  useOverlayLease(mustCover, 'plain', MENU_LINGER_MS);

  useLayoutEffect(() => {
    function move() {
      if (!button.current || !bubble.current || !origin.current) return;
      const page = document.documentElement;
      const bounds: Box = { left: 0, top: 0, right: page.clientWidth, bottom: page.clientHeight };
      if (isInDialog) {
        const dialog = container.getBoundingClientRect();
        bounds.left = Math.max(bounds.left, dialog.left);
        bounds.top = Math.max(bounds.top, dialog.top);
        bounds.right = Math.min(bounds.right, dialog.right);
        bounds.bottom = Math.min(bounds.bottom, dialog.bottom);
      }
      const width = resolveInfoTipWidth(bounds);
      bubble.current.style.maxWidth = `${width}px`;
      const size = { width: bubble.current.offsetWidth, height: bubble.current.offsetHeight };
      const { left, top, side } = resolveInfoTipPlace(button.current.getBoundingClientRect(), size, bounds);
      // The container may itself be moved by a transform, so everything counts from a marker at its corner.
      const corner = origin.current.getBoundingClientRect();
      setPlace({ left: left - corner.left, top: top - corner.top, width, side });
    }
    move();
    const resized = new ResizeObserver(move);
    if (bubble.current) resized.observe(bubble.current);
    window.addEventListener('resize', move);
    return () => {
      resized.disconnect();
      window.removeEventListener('resize', move);
    };
  }, [button, container, isInDialog]);

  const closeNow = useRef(close);
  closeNow.current = close;
  useEffect(() => {
    const start = button.current?.getBoundingClientRect();
    const isOutside = (target: EventTarget | null) =>
      target instanceof Node && !button.current?.contains(target) && !bubble.current?.contains(target);
    const closeFromOutside = (event: Event) => {
      if (isOutside(event.target)) closeNow.current();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      event.stopImmediatePropagation(); // or the dialog around it would close too
      closeNow.current();
    };
    const onScroll = (event: Event) => {
      const target = event.target;
      if (!start || !button.current || !(target instanceof Node) || !target.contains(button.current)) return;
      const now = button.current.getBoundingClientRect();
      if (Math.hypot(now.left - start.left, now.top - start.top) > MAX_SCROLL_PX) closeNow.current();
    };
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    window.addEventListener('keydown', onKeyDown, options);
    window.addEventListener('pointerdown', closeFromOutside, options);
    window.addEventListener('focusin', closeFromOutside, options);
    window.addEventListener('scroll', onScroll, options);
    return () => ending.abort();
  }, [button]);

  return (
    <>
      <span ref={origin} aria-hidden className="pointer-events-none absolute top-0 left-0 size-0" />
      <div
        ref={bubble}
        aria-hidden
        data-side={place?.side}
        onMouseDown={(event) => event.preventDefault()} // the focus stays where it is
        className={cn(
          'absolute z-60 w-max animate-menu-in rounded-lg bg-raised px-3 py-2 text-left font-normal text-caption text-foreground shadow-menu',
          mustCover && !isOverlayReady && 'invisible',
        )}
        style={{ left: place?.left ?? 0, top: place?.top ?? 0, maxWidth: place?.width }}
      >
        {children}
      </div>
    </>
  );
}
