import { expect, test } from 'vitest';
import type { KeyPress, MenuEntry, Modifier, Page, Window } from '../api';
import type { MenuRequest } from '../in-page/menu-layer';
import { createMenus } from './menus';

/** A window whose user chooses the entry with the given label as soon as a menu opens. */
function setup(choose: string | null) {
  const heard: string[] = [];
  let drawn: MenuRequest | null = null;
  const page = { edit: (command: string) => heard.push(command) } as unknown as Page;
  let focusedPage: Page | null = page;
  const window = { contentSize: { width: 900, height: 600 }, isDestroyed: false } as Window;
  const find = (items: MenuRequest['items']): number | null => {
    for (const item of items) {
      if (item.isSeparator) continue;
      const found = item.label === choose ? item.id : find(item.submenu ?? []);
      if (found !== null) return found;
    }
    return null;
  };
  const call = async (_name: string, request: MenuRequest) => {
    drawn = request;
    focusedPage = null; // the menu has the focus now
    return find(request.items);
  };
  const menus = createMenus({
    shell: { call: call as never },
    theme: { prefersDark: true, accent: null },
    app: { focusedPage: () => focusedPage, quit: () => heard.push('quit') },
    onError: (error) => heard.push(String(error)),
  });
  const open = async (entries: MenuEntry[]) => {
    menus.createMenu(entries).popup(window, { x: 5, y: 6 });
    await new Promise(setImmediate);
    return drawn!;
  };
  return { menus, window, open, heard };
}

const entries = (run: () => void): MenuEntry[] => [
  { role: 'copy' },
  { type: 'separator' },
  { label: 'More', submenu: [{ label: 'Reload', accelerator: 'CmdOrCtrl+Shift+F5', run }] },
  { label: 'Find', accelerator: 'CmdOrCtrl+F', isAcceleratorRegistered: false, run },
];

test('an entry below another one runs; an editing role acts on the page that had the focus', async () => {
  const reload = setup('Reload');
  const drawn = await reload.open(entries(() => reload.heard.push('reload')));
  expect(drawn).toMatchObject({ at: { x: 5, y: 6 }, theme: 'dark' });
  expect(drawn.items[0]).toMatchObject({ label: 'Copy', hint: 'Ctrl+C', isEnabled: true });
  expect(reload.heard).toEqual(['reload']);

  const copy = setup('Copy');
  await copy.open(entries(() => {}));
  expect(copy.heard).toEqual(['copy']);

  const nothing = setup(null);
  await nothing.open(entries(() => nothing.heard.push('reload')));
  expect(nothing.heard).toEqual([]);
});

test('keys of the application menu run only where the entry registered them', () => {
  const { menus, window, heard } = setup(null);
  menus.setApplicationMenu(menus.createMenu(entries(() => heard.push('run'))));
  const down = { type: 'down', isRepeat: false, isKept: false, isInjected: false } as const;
  const press = (key: string, modifiers: Modifier[], more: Partial<KeyPress> = {}) =>
    menus.runApplicationKey({ ...down, key, code: key, modifiers, ...more }, window);
  press('f', ['control']);
  press('F5', []);
  for (const other of [{ type: 'up' }, { isRepeat: true }, { isKept: true }, { isInjected: true }] as const) {
    press('F5', ['control', 'shift'], other);
  }
  expect(heard).toEqual([]);
  press('F5', ['control', 'shift']);
  expect(heard).toEqual(['run']);
});
