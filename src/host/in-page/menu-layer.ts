// Draws a menu above the views and answers what was chosen. Works with the mouse, the keyboard and a screen reader.
import { drawIcon, type LayerTheme, make, openLayer } from './layer';

export type MenuItem =
  | { isSeparator: true }
  | {
      isSeparator?: false;
      id: number;
      label: string;
      /** The key that does the same. */
      hint: string;
      isEnabled: boolean;
      isChecked: boolean | null; // null: cannot be checked
      icon: string | null; // a data address
      submenu: readonly MenuItem[] | null;
    };
export type MenuRequest = {
  items: readonly MenuItem[];
  /** Its upper left corner in the window; moved so that all of it can be seen. */
  at: { x: number; y: number };
  theme: LayerTheme;
};

const MARGIN = 6;
const SUBMENU_DELAY_MS = 140;
const TYPING_PAUSE_MS = 700;

const STYLE = `
.backdrop { position: absolute; inset: 0; }
.menu { position: absolute; min-width: 200px; max-width: min(420px, calc(100vw - 12px)); max-height: calc(100vh - 12px); overflow: hidden auto;
  padding: 4px; border-radius: 10px; background: var(--raised); outline: none; animation: appear .12s cubic-bezier(.2,.8,.2,1);
  box-shadow: 0 0 0 1px var(--edge), 0 4px 10px -2px rgb(0 0 0 / .16), 0 16px 36px -8px var(--shade); }
.item { display: flex; align-items: center; gap: 8px; min-height: 30px; padding: 0 8px; border-radius: 6px; outline: none; cursor: default; }
.item:focus, .item[aria-expanded="true"] { background: var(--hover); }
.item:focus-visible { box-shadow: inset 0 0 0 1px var(--line-strong); }
.item[aria-disabled="true"] { color: var(--subtle); opacity: .62; }
.mark { flex: none; display: grid; place-items: center; width: 16px; height: 16px; color: var(--accent-text); }
.mark img { width: 16px; height: 16px; }
.label { flex: 1; min-width: 0; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.hint { flex: none; margin-left: 20px; color: var(--subtle); font-size: 11px; }
.arrow { flex: none; width: 14px; height: 14px; color: var(--subtle); }
.separator { height: 1px; margin: 4px 8px; background: var(--line); }
`;

type OpenMenu = { element: HTMLElement; rows: HTMLElement[]; opener: HTMLElement | null };

export function createMenuLayer() {
  let closeCurrent: (() => void) | null = null;

  /** The chosen entry's id; null when the menu was left without a choice. */
  function showMenu({ items, at, theme }: MenuRequest): Promise<number | null> {
    closeCurrent?.(); // only one menu at a time
    return new Promise((resolve) => {
      const layer = openLayer(theme, STYLE);
      const submenus = new Map<HTMLElement, readonly MenuItem[]>();
      const open: OpenMenu[] = [];
      let hoverTimer = 0;
      let typed = '';
      let typedAt = 0;

      function finish(choice: number | null) {
        if (closeCurrent !== leave) return;
        closeCurrent = null;
        clearTimeout(hoverTimer);
        removeEventListener('blur', leaveLater);
        removeEventListener('resize', leave);
        layer.close(); // first: an edit command must find its page focused
        resolve(choice);
      }
      const leave = () => finish(null);
      // The focus also leaves the window for a moment when it moves between pages inside.
      const leaveLater = () => setTimeout(() => document.hasFocus() || leave(), 0);

      const isUsable = (row: HTMLElement) => row.getAttribute('aria-disabled') !== 'true';

      function openMenu(
        entries: readonly MenuItem[],
        place: (width: number, height: number) => [number, number],
        opener: HTMLElement | null,
      ) {
        const hasMarks = entries.some((entry) => !entry.isSeparator && (entry.isChecked !== null || entry.icon));
        const rows: HTMLElement[] = [];
        const element = make('div', {
          class: 'menu',
          role: 'menu',
          tabindex: -1,
          'aria-label': opener?.dataset['label'],
        });
        for (const entry of entries) {
          if (entry.isSeparator) element.append(make('div', { class: 'separator', role: 'separator' }));
          else rows.push(element.appendChild(drawRow(entry, hasMarks)));
        }
        element.addEventListener('contextmenu', (event) => event.preventDefault());
        layer.root.append(element);
        const [x, y] = place(element.offsetWidth, element.offsetHeight);
        element.style.left = `${x}px`;
        element.style.top = `${y}px`;
        opener?.setAttribute('aria-expanded', 'true');
        open.push({ element, rows, opener });
      }

      function drawRow(entry: Exclude<MenuItem, { isSeparator: true }>, hasMarks: boolean) {
        const row = make('div', {
          class: 'item',
          role: entry.isChecked === null ? 'menuitem' : 'menuitemcheckbox',
          tabindex: -1,
          'data-id': entry.id,
          'data-label': entry.label,
          'aria-disabled': entry.isEnabled ? null : 'true',
          'aria-checked': entry.isChecked === null ? null : String(entry.isChecked),
          'aria-haspopup': entry.submenu ? 'menu' : null,
          'aria-expanded': entry.submenu ? 'false' : null,
        });
        if (hasMarks) {
          const mark = make('span', { class: 'mark' });
          if (entry.isChecked) mark.append(drawIcon('M20 6 9 17l-5-5'));
          else if (entry.icon) mark.append(make('img', { src: entry.icon, alt: '' }));
          row.append(mark);
        }
        row.append(make('span', { class: 'label' }, entry.label));
        if (entry.hint) row.append(make('span', { class: 'hint', 'aria-hidden': 'true' }, entry.hint));
        if (entry.submenu) {
          submenus.set(row, entry.submenu);
          const arrow = drawIcon('m9 18 6-6-6-6');
          arrow.classList.add('arrow');
          row.append(arrow);
        }
        row.addEventListener('pointermove', () => {
          if (layer.root.activeElement === row) return;
          row.focus({ preventScroll: true });
          clearTimeout(hoverTimer);
          hoverTimer = setTimeout(() => {
            closeBelow(row);
            if (submenus.has(row) && isUsable(row)) openSubmenu(row);
          }, SUBMENU_DELAY_MS);
        });
        row.addEventListener('click', () => use(row));
        return row;
      }

      const levelOf = (row: Element | null) => open.findIndex(({ rows }) => rows.includes(row as HTMLElement));

      function closeBelow(row: HTMLElement) {
        for (const menu of open.splice(levelOf(row) + 1)) {
          menu.element.remove();
          menu.opener?.setAttribute('aria-expanded', 'false');
        }
      }

      function openSubmenu(row: HTMLElement) {
        closeBelow(row);
        const side = row.getBoundingClientRect();
        const place = (width: number, height: number): [number, number] => {
          const fitsRight = side.right + width + MARGIN <= innerWidth;
          return [
            fitsRight ? side.right + 2 : Math.max(MARGIN, side.left - width - 2),
            fit(side.top - 4, height, innerHeight),
          ];
        };
        openMenu(submenus.get(row)!, place, row);
      }

      function use(row: HTMLElement) {
        if (!isUsable(row)) return;
        if (!submenus.has(row)) return finish(Number(row.dataset['id']));
        clearTimeout(hoverTimer);
        openSubmenu(row);
        open.at(-1)!.rows.find(isUsable)?.focus();
      }

      function move(rows: readonly HTMLElement[], from: number, step: 1 | -1) {
        for (let count = 1; count <= rows.length; count++) {
          const row = rows[(from + step * count + rows.length * 2) % rows.length]!;
          if (isUsable(row)) return row.focus();
        }
      }

      function findTyped(rows: readonly HTMLElement[], letter: string, current: number) {
        const now = performance.now();
        typed = (now - typedAt < TYPING_PAUSE_MS ? typed : '') + letter.toLowerCase();
        typedAt = now;
        const start = typed.length > 1 ? current : current + 1;
        const inOrder = [...rows.slice(Math.max(0, start)), ...rows.slice(0, Math.max(0, start))];
        inOrder.find((row) => isUsable(row) && row.dataset['label']!.toLowerCase().startsWith(typed))?.focus();
      }

      function onKey(event: KeyboardEvent) {
        event.preventDefault();
        event.stopPropagation();
        const focused = layer.root.activeElement as HTMLElement | null;
        const level = Math.max(0, levelOf(focused));
        const { rows, opener } = open[level]!;
        const current = rows.indexOf(focused!);
        switch (event.key) {
          case 'ArrowDown':
            return move(rows, current, 1);
          case 'ArrowUp':
            return move(rows, Math.max(current, 0), -1);
          case 'Home':
            return move(rows, -1, 1);
          case 'End':
            return move(rows, 0, -1);
          case 'ArrowRight':
            return current >= 0 && submenus.has(focused!) ? use(focused!) : undefined;
          case 'ArrowLeft':
          case 'Escape':
            if (opener) {
              opener.focus();
              closeBelow(opener);
            } else if (event.key === 'Escape') leave();
            return;
          case 'Enter':
          case ' ':
            return current >= 0 ? use(focused!) : undefined;
          case 'Tab':
            return leave();
          default:
            if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) findTyped(rows, event.key, current);
        }
      }

      closeCurrent = leave;
      const backdrop = make('div', { class: 'backdrop' });
      backdrop.addEventListener('pointerdown', leave);
      backdrop.addEventListener('contextmenu', (event) => event.preventDefault());
      layer.root.append(backdrop);
      layer.root.addEventListener('keydown', (event) => onKey(event as KeyboardEvent));
      addEventListener('blur', leaveLater);
      addEventListener('resize', leave);
      openMenu(items, (width, height) => [fit(at.x, width, innerWidth), fit(at.y, height, innerHeight)], null);
      open[0]!.element.focus();
    });
  }

  return { showMenu, closeMenu: () => closeCurrent?.() };
}

/** Moves the start so that all of it lies inside, with a margin. */
const fit = (start: number, length: number, room: number) => Math.max(MARGIN, Math.min(start, room - length - MARGIN));
