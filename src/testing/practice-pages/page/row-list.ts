// A list of rows of one height. A virtual one holds only the rows near the screen, in no order in the document.
import type { Chat } from '../model/chat';
import type { Session } from './session';

const ROW_HEIGHT_PX = 72;
const ROWS_ABOVE = 4;
const MIN_ROWS = 26;

/** A row is made anew when its `look` changes. */
export type Row = { key: string; look: string; draw: () => HTMLElement };

export type RowListDeps = {
  session: Session;
  scroller: HTMLElement;
  holder: HTMLElement;
  /** `flow` is not virtual. */
  placedBy: 'transform' | 'top' | 'flow';
};

export function rowOfChat(session: Session, chat: Chat, draw: () => HTMLElement): Row {
  const { key, title, unread, unreadSign, isMuted, messages } = chat;
  const last = messages.at(-1);
  return {
    key,
    draw,
    look: [title, unread, unreadSign, isMuted, last?.id, last?.status, session.setup.untitledRows].join(),
  };
}

export function createRowList({ session, scroller, holder, placedBy }: RowListDeps) {
  const drawn = new Map<string, { look: string; element: HTMLElement }>();
  const isVirtual = placedBy !== 'flow';
  let rows: Row[] = [];

  function place(element: HTMLElement, index: number) {
    const offset = `${index * ROW_HEIGHT_PX}px`;
    if (isVirtual) {
      element.style.position = 'absolute';
      element.style[placedBy] = placedBy === 'top' ? offset : `translateY(${offset})`;
      if (element.parentNode) return;
    }
    const before = holder.children[isVirtual ? Math.floor(session.chance() * (holder.children.length + 1)) : index];
    if (before !== element) holder.insertBefore(element, before ?? null);
  }

  function draw() {
    if (isVirtual) holder.style.height = `${rows.length * ROW_HEIGHT_PX}px`;
    const first = isVirtual ? Math.max(0, Math.floor(scroller.scrollTop / ROW_HEIGHT_PX) - ROWS_ABOVE) : 0;
    const count = Math.max(MIN_ROWS, Math.ceil(scroller.clientHeight / ROW_HEIGHT_PX) + 2 * ROWS_ABOVE);
    const near = isVirtual ? rows.slice(first, first + count) : rows;
    const keys = new Set(near.map(({ key }) => key));
    for (const [key, { element }] of drawn) {
      if (keys.has(key)) continue;
      element.remove();
      drawn.delete(key);
    }
    for (const [index, { key, look, draw }] of near.entries()) {
      const old = drawn.get(key);
      const element = old?.look === look ? old.element : draw();
      if (old && old.element !== element) old.element.replaceWith(element);
      drawn.set(key, { look, element });
      place(element, first + index);
    }
  }

  if (isVirtual) scroller.addEventListener('scroll', draw);
  return Object.freeze({
    show(next: Row[]) {
      rows = next;
      draw();
    },
  });
}
