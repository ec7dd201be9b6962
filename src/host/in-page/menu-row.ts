// One entry of a menu, and how menus look.
import { drawIcon, make } from './layer';

export type MenuEntryItem = {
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
export type MenuItem = { isSeparator: true } | MenuEntryItem;

export const MENU_STYLE = `
.backdrop { position: absolute; inset: 0; }
.menu { position: absolute; min-width: 200px; max-width: min(420px, calc(100vw - 12px)); max-height: calc(100vh - 12px); overflow: hidden auto;
  padding: 4px; border-radius: 10px; background: var(--raised); outline: none; animation: appear .12s cubic-bezier(.2,.8,.2,1);
  box-shadow: 0 0 0 1px var(--edge), 0 4px 10px -2px rgb(0 0 0 / .16), 0 16px 36px -8px var(--shade); }
.item { display: flex; align-items: center; gap: 8px; min-height: 30px; padding: 0 8px; border-radius: 6px; outline: none; cursor: default; }
.item:focus, .item[aria-expanded="true"] { background: var(--hover); }
.item:focus-visible { outline: 1px solid var(--line-strong); outline-offset: -1px; }
.item[aria-disabled="true"] { color: var(--subtle); opacity: .62; }
.mark { flex: none; display: grid; place-items: center; width: 16px; height: 16px; color: var(--accent-text); }
.mark img { width: 16px; height: 16px; }
.label { flex: 1; min-width: 0; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.hint { flex: none; margin-left: 20px; color: var(--subtle); font-size: 11px; }
.arrow { flex: none; width: 14px; height: 14px; color: var(--subtle); }
.separator { height: 1px; margin: 4px 8px; background: var(--line); }
`;

/** `hasMarks`: some entry of this menu has a mark in front, so all labels leave room for one. */
export function drawMenuRow(entry: MenuEntryItem, hasMarks: boolean): HTMLElement {
  const { id, label, hint, isEnabled, isChecked, icon, submenu } = entry;
  const row = make('div', {
    class: 'item',
    role: isChecked === null ? 'menuitem' : 'menuitemcheckbox',
    tabindex: -1,
    'data-id': id,
    'data-label': label,
    'aria-disabled': isEnabled ? null : 'true',
    'aria-checked': isChecked === null ? null : String(isChecked),
    'aria-haspopup': submenu ? 'menu' : null,
    'aria-expanded': submenu ? 'false' : null,
  });
  if (hasMarks) {
    const mark = make('span', { class: 'mark' });
    if (isChecked) mark.append(drawIcon('M20 6 9 17l-5-5'));
    else if (icon) mark.append(make('img', { src: icon, alt: '' }));
    row.append(mark);
  }
  row.append(make('span', { class: 'label' }, label));
  if (hint) row.append(make('span', { class: 'hint', 'aria-hidden': 'true' }, hint));
  if (submenu) {
    const arrow = drawIcon('m9 18 6-6-6-6');
    arrow.classList.add('arrow');
    row.append(arrow);
  }
  return row;
}

export const isUsable = (row: HTMLElement) => row.getAttribute('aria-disabled') !== 'true';
