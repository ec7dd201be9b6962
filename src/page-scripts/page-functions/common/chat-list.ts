// What the readings of all chat lists have in common.
import type {
  ChatListReading,
  ChatListRow,
  ChatListScroll,
  LoginState,
} from '../../../shared/assistant/page-operations';
import { clipCodePoints } from '../../../shared/base/cut-text';
import { isLaidOut } from './find';
import { pageClock } from './page-clock';

const world = globalThis as { __hvInboxDoc?: string };

export const bounded = (value: number | undefined, min: number, max: number) =>
  Math.min(max, Math.max(min, Math.trunc(value || 0)));

/** A reading without rows. */
export function chatListHead(login: LoginState, gen: number): ChatListReading {
  world.__hvInboxDoc ??= Math.random().toString(36).slice(2) + Date.now().toString(36);
  return {
    login,
    searching: false,
    title: clipCodePoints(document.title, 512),
    folderUnread: null,
    rows: [],
    rowsSeen: 0,
    gen,
    at: Date.now(),
    mono: performance.now(),
    doc: world.__hvInboxDoc,
    listShown: false,
    painted: innerWidth !== 0 && innerHeight !== 0,
    scroll: null,
    clock: pageClock(),
    idx: {},
  };
}

export function scrollerAround(row: HTMLElement | undefined): HTMLElement | null {
  for (let around = row?.parentElement; around; around = around.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(around).overflowY);
    if (scrolls && around.scrollHeight > around.clientHeight) return around;
  }
  return null;
}

export function readScroll(rows: HTMLElement[]): ChatListScroll | null {
  const scroller = scrollerAround(rows[0]);
  if (!scroller || scroller.clientHeight === 0) return null;
  const { scrollTop, clientHeight, scrollHeight } = scroller;
  const originPx = scroller.getBoundingClientRect().top - scrollTop;
  const boxes = rows.map((row) => row.getBoundingClientRect());
  return {
    topPx: scrollTop,
    viewPx: clientHeight,
    lengthPx: scrollHeight,
    startPx: Math.min(...boxes.map(({ top }) => top)) - originPx,
    endPx: Math.max(...boxes.map(({ bottom }) => bottom)) - originPx,
  };
}

/** From the top down. `readRow` answers null for a row without a title. */
export function readRows(rows: HTMLElement[], limit: number, readRow: (row: HTMLElement) => ChatListRow | null) {
  const read: ChatListRow[] = [];
  for (const element of visualOrder(rows.slice(0, 400))) {
    const row = readRow(element);
    if (row && read.push(row) >= bounded(limit, 1, 200)) break;
  }
  return read;
}

/** A virtual list keeps its rows in any order, and places each by itself. */
export function visualOrder(rows: HTMLElement[]): HTMLElement[] {
  const boxes = isLaidOut() ? rows.map((row) => row.getBoundingClientRect()) : null;
  const tops = boxes?.every(({ height }) => height > 0) ? boxes.map(({ top }) => top) : rows.map(offsetOf);
  if (tops.some(Number.isNaN)) return rows;
  return rows
    .map((row, index) => ({ row, top: tops[index] ?? 0 }))
    .sort((a, b) => a.top - b.top)
    .map(({ row }) => row);
}

function offsetOf(row: HTMLElement): number {
  const offsets = [row, row.parentElement, row.parentElement?.parentElement].map(
    (element) => /translateY\(\s*(-?[\d.]+)px/.exec(element?.getAttribute('style') ?? '')?.[1],
  );
  return Number(offsets.find((offset) => offset !== undefined));
}
