// Shows a menu above the views and answers what was chosen. Works with the mouse, the keyboard and a screen reader.
import { isKeyboardLent, type Layer, type LayerLook, make, openLayer } from './layer';
import { drawMenuRow, isUsable, MENU_STYLE, type MenuItem } from './menu-row';

export type MenuRequest = LayerLook & {
  items: readonly MenuItem[];
  /** Its upper left corner on the screen; moved so that all of it can be seen in the window. */
  at: { x: number; y: number };
};

const MARGIN = 6;
const SUBMENU_DELAY_MS = 140;
const TYPING_PAUSE_MS = 700;

/** A menu or submenu on the screen. `opener` is the entry that it belongs to. */
type Level = { element: HTMLElement; rows: HTMLElement[]; opener: HTMLElement | null };
type Place = (width: number, height: number) => [x: number, y: number];

export function createMenuLayer() {
  let current: OpenMenu | null = null;
  return {
    /** The chosen entry's id; null when the menu was left without a choice. */
    showMenu(request: MenuRequest): Promise<number | null> {
      current?.finish(null); // only one menu at a time
      return new Promise((resolve) => {
        current = new OpenMenu(request, (choice) => {
          current = null;
          resolve(choice);
        });
      });
    },
    closeMenu: () => current?.finish(null),
  };
}

class OpenMenu {
  readonly #layer: Layer;
  readonly #onEnd: (choice: number | null) => void;
  readonly #submenus = new Map<HTMLElement, readonly MenuItem[]>();
  readonly #levels: Level[] = [];
  #isOver = false;
  #hoverTimer = 0;
  #typed = '';
  #typedAt = 0;

  constructor({ items, at, ...look }: MenuRequest, onEnd: (choice: number | null) => void) {
    this.#onEnd = onEnd;
    this.#layer = openLayer(look, MENU_STYLE);
    const { root } = this.#layer;
    const backdrop = make('div', { class: 'backdrop' });
    backdrop.addEventListener('mousedown', (event) => {
      event.preventDefault(); // it would take the focus from the page that gets it back
      this.#leave();
    });
    root.append(backdrop);
    root.addEventListener('contextmenu', (event) => event.preventDefault());
    root.addEventListener('keydown', (event) => this.#press(event as KeyboardEvent));
    addEventListener('blur', this.#leaveWithWindow);
    addEventListener('resize', this.#leave);
    const edge = (outerWidth - innerWidth) / 2; // by which the window is resized
    const [x, y] = [at.x - screenX - edge, at.y - screenY - edge];
    this.#open(items, (width, height) => [fit(x, width, innerWidth), fit(y, height, innerHeight)], null);
    this.#levels[0]!.element.focus();
  }

  finish(choice: number | null) {
    if (this.#isOver) return;
    this.#isOver = true;
    clearTimeout(this.#hoverTimer);
    removeEventListener('blur', this.#leaveWithWindow);
    removeEventListener('resize', this.#leave);
    this.#layer.close(); // first: an edit command must find its page focused
    this.#onEnd(choice);
  }

  readonly #leave = () => this.finish(null);
  // The focus also leaves the window for a moment when it moves between pages inside.
  readonly #leaveWithWindow = () => setTimeout(() => document.hasFocus() || isKeyboardLent() || this.#leave(), 0);

  #open(items: readonly MenuItem[], place: Place, opener: HTMLElement | null) {
    const hasMarks = items.some((item) => !item.isSeparator && (item.isChecked !== null || item.icon));
    const rows: HTMLElement[] = [];
    const element = make('div', { class: 'menu', role: 'menu', tabindex: -1, 'aria-label': opener?.dataset['label'] });
    for (const item of items) {
      if (item.isSeparator) {
        element.append(make('div', { class: 'separator', role: 'separator' }));
        continue;
      }
      const row = drawMenuRow(item, hasMarks);
      if (item.submenu) this.#submenus.set(row, item.submenu);
      row.addEventListener('pointermove', () => this.#hover(row));
      row.addEventListener('click', () => this.#use(row));
      element.append(row);
      rows.push(row);
    }
    this.#layer.root.append(element);
    const [x, y] = place(element.offsetWidth, element.offsetHeight);
    element.style.left = `${x}px`;
    element.style.top = `${y}px`;
    opener?.setAttribute('aria-expanded', 'true');
    this.#levels.push({ element, rows, opener });
  }

  #openSubmenu(row: HTMLElement) {
    this.#closeBelow(row);
    const { left, right, top } = row.getBoundingClientRect();
    const place: Place = (width, height) => {
      const fitsRight = right + width + MARGIN <= innerWidth;
      return [fitsRight ? right + 2 : Math.max(MARGIN, left - width - 2), fit(top - 4, height, innerHeight)];
    };
    this.#open(this.#submenus.get(row)!, place, row);
  }

  #closeBelow(row: HTMLElement) {
    const level = this.#levels.findIndex(({ rows }) => rows.includes(row));
    for (const { element, opener } of this.#levels.splice(level + 1)) {
      element.remove();
      opener?.setAttribute('aria-expanded', 'false');
    }
  }

  #hover(row: HTMLElement) {
    if (this.#layer.root.activeElement === row) return;
    row.focus({ preventScroll: true });
    clearTimeout(this.#hoverTimer);
    this.#hoverTimer = setTimeout(() => {
      this.#closeBelow(row);
      if (this.#submenus.has(row) && isUsable(row)) this.#openSubmenu(row);
    }, SUBMENU_DELAY_MS);
  }

  #use(row: HTMLElement) {
    if (!isUsable(row)) return;
    if (!this.#submenus.has(row)) return this.finish(Number(row.dataset['id']));
    clearTimeout(this.#hoverTimer);
    this.#openSubmenu(row);
    this.#levels.at(-1)!.rows.find(isUsable)?.focus();
  }

  #press(event: KeyboardEvent) {
    event.preventDefault();
    event.stopPropagation();
    const focused = this.#layer.root.activeElement as HTMLElement;
    const { rows, opener } = this.#levels.find((level) => level.rows.includes(focused)) ?? this.#levels[0]!;
    const index = rows.indexOf(focused); // -1: the menu itself, before the first key
    const usable = rows.filter(isUsable);
    switch (event.key) {
      case 'ArrowDown':
        return (rows.slice(index + 1).find(isUsable) ?? usable[0])?.focus();
      case 'ArrowUp':
        return (rows.slice(0, Math.max(index, 0)).findLast(isUsable) ?? usable.at(-1))?.focus();
      case 'Home':
        return usable[0]?.focus();
      case 'End':
        return usable.at(-1)?.focus();
      case 'ArrowRight':
        return this.#submenus.has(focused) ? this.#use(focused) : undefined;
      case 'ArrowLeft':
      case 'Escape':
        if (opener) {
          opener.focus();
          this.#closeBelow(opener);
        } else if (event.key === 'Escape') this.#leave();
        return;
      case 'Enter':
      case ' ':
        return index >= 0 ? this.#use(focused) : undefined;
      case 'Tab':
        return this.#leave();
      default:
        if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) this.#findTyped(rows, event.key, index);
    }
  }

  /** Goes to the next entry that begins with what was typed. */
  #findTyped(rows: readonly HTMLElement[], letter: string, index: number) {
    const now = performance.now();
    this.#typed = (now - this.#typedAt < TYPING_PAUSE_MS ? this.#typed : '') + letter.toLowerCase();
    this.#typedAt = now;
    const start = Math.max(0, this.#typed.length > 1 ? index : index + 1);
    const inOrder = [...rows.slice(start), ...rows.slice(0, start)].filter(isUsable);
    inOrder.find((row) => row.dataset['label']!.toLowerCase().startsWith(this.#typed))?.focus();
  }
}

/** Moves the start so that all of it lies inside, with a margin. */
const fit = (start: number, length: number, room: number) => Math.max(MARGIN, Math.min(start, room - length - MARGIN));
