// Connects the engine of long lists to a scrolling element. The host draws, inside that element and in this order: a spacer
// of `topPad`, the list element (which must be positioned) with one child for each row of `slice`, and a spacer of
// `bottomPad`. Each child carries its key as `data-vkey`, and its text may be marked with `data-vtext`. The browser's own
// scroll anchoring must be off.
import { type RefObject, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { type ListInput, OPENING_GAP, type RowMeasure, VirtualList } from './virtual-list';

export type ListPosition = {
  readonly distanceFromBottom: number;
  readonly scrollTop: number;
  /** Somebody scrolled; otherwise something in the list has changed. */
  readonly isByUser: boolean;
};

export type VirtualRow<Item> = {
  readonly item: Item;
  readonly index: number;
  readonly key: string;
  /** Only for a row that stays although it is out of sight: how far below the list element's top it belongs. */
  readonly apart: number | undefined;
};

type Options<Item> = Omit<ListInput<Item>, 'stickMode'> & {
  readonly scrollerRef: RefObject<HTMLElement | null>;
  readonly listRef: RefObject<HTMLElement | null>;
  /** Given at all, the list opens at its end; with false, once it may stick to it. */
  readonly stickBottom?: boolean;
  readonly overscanPx?: number;
  /** A row that must not go, for example because its menu is open. The one that had the focus last stays anyway. */
  readonly keepKey?: string | null;
  readonly onPosition?: (position: ListPosition) => void;
};

const FRAME_MS = 16;
const MAX_REDRAWS_A_FRAME = 4;

const keyAround = (element: Element | null) => element?.closest<HTMLElement>('[data-vkey]')?.dataset['vkey'] ?? null;

function measureRows(list: HTMLElement): RowMeasure[] {
  return [...list.children].flatMap((row) => {
    const key = row instanceof HTMLElement ? row.dataset['vkey'] : undefined;
    if (key === undefined) return [];
    const { top, height } = row.getBoundingClientRect();
    const text = row.querySelector('[data-vtext]');
    return { key, height, lead: text ? text.getBoundingClientRect().top - top : 0 };
  });
}

export function useVirtualList<Item>(options: Options<Item>) {
  const { scrollerRef, listRef, stickBottom = false, overscanPx = 640, keepKey = null } = options;
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [list] = useState(() => new VirtualList<Item>(options.stickBottom !== undefined));
  list.sync({ ...options, stickMode: stickBottom });
  list.computeWindow(overscanPx);

  const newest = useRef(options);
  newest.current = options;
  const frame = useRef({ number: 0, redraws: 0 });
  const screenTop = useRef<number | null>(null);

  function settle() {
    const box = scrollerRef.current;
    if (!box) return;
    const { top } = box.getBoundingClientRect();
    if (screenTop.current !== null && top !== screenTop.current) list.moveBy(top - screenTop.current);
    screenTop.current = top;
    list.setViewport(box.clientHeight);
    if (listRef.current) list.measure(measureRows(listRef.current));
    list.restore(box);
    if (box.clientHeight > 0) {
      const distanceFromBottom = box.scrollHeight - box.clientHeight - box.scrollTop;
      newest.current.onPosition?.({ distanceFromBottom, scrollTop: box.scrollTop, isByUser: false });
    }
    if (list.covered(box)) return;
    const number = Math.floor(performance.now() / FRAME_MS);
    if (frame.current.number !== number) frame.current = { number, redraws: 0 };
    if (frame.current.redraws++ < MAX_REDRAWS_A_FRAME) redraw();
  }

  const settleNow = useRef(settle);
  settleNow.current = settle;
  useLayoutEffect(() => settleNow.current());

  const observed = useRef<{ box: HTMLElement | null; end: () => void }>({ box: null, end: () => {} });
  useEffect(() => {
    const box = scrollerRef.current;
    if (box === observed.current.box || typeof ResizeObserver === 'undefined') return;
    observed.current.end();
    const observer = new ResizeObserver(() => settleNow.current());
    for (const element of [box, listRef.current]) if (element) observer.observe(element);
    observed.current = { box, end: () => observer.disconnect() };
  });
  useEffect(() => () => observed.current.end(), []);

  /** Stays after the focus has gone on into a menu or dialog, which gives it back. */
  const focusKey = useRef<string | null>(null);
  if (listRef.current?.contains(document.activeElement)) focusKey.current = keyAround(document.activeElement);
  const rowAt = (index: number, apart?: number): VirtualRow<Item> => ({
    item: list.itemAt(index)!,
    index,
    key: list.keyAt(index)!,
    apart,
  });
  const window = Array.from({ length: list.end - list.start }, (_, at) => rowAt(list.start + at));
  const apart = [...new Set([focusKey.current, keepKey])].flatMap((key) => {
    const index = key === null ? undefined : list.indexOfKey(key);
    const isDrawn = index === undefined || (index >= list.start && index < list.end);
    return isDrawn ? [] : rowAt(index, list.offsetOf(key!)! - list.topPad);
  });

  return {
    /** In the list's order, so that no row is moved in the page: that would take its focus. */
    slice: [...apart, ...window].sort((a, b) => a.index - b.index),
    topPad: list.topPad,
    bottomPad: list.bottomPad,
    isAtBottom: () => list.isAtBottom,

    onScroll() {
      const box = scrollerRef.current;
      if (!box) return;
      const { need, distance, isByUser } = list.onScroll(box);
      if (need === 'now') flushSync(redraw); // before the frame is shown
      if (need === 'soon') redraw();
      newest.current.onPosition?.({ distanceFromBottom: distance, scrollTop: box.scrollTop, isByUser });
    },
    /** "center" leaves a third of the view above the row. */
    scrollToKey(key: string, alignment: 'center' | 'start' = 'center') {
      list.goToKey(key, alignment === 'center' ? -Math.round(list.viewportHeight / 3) : -OPENING_GAP);
      redraw();
    },
    scrollToBottom() {
      list.goToBottom();
      redraw();
    },
    ensureVisible(index: number) {
      if (scrollerRef.current) list.ensureVisible(scrollerRef.current, index);
      redraw();
    },
  };
}
