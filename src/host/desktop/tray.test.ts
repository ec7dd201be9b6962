import { afterEach, beforeEach, expect, test } from 'vitest';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import type { MenuEntry } from '../api';
import type { Bus } from './bus';
import { createImages } from './images';
import { createTrayFactory } from './tray';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const ITEM = 'org.kde.StatusNotifierItem';
const MENU = 'com.canonical.dbusmenu';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

/** A panel that notes which icons register with it. */
async function playPanel() {
  const items: string[] = [];
  const bus = await desktop.own(WATCHER);
  const run = (name: string) => void items.push(name);
  bus.serve('/StatusNotifierWatcher', WATCHER, {
    methods: { RegisterStatusNotifierItem: { takes: 's', gives: '', run } },
  });
  return { bus, items };
}

async function setup() {
  const bus = await desktop.connect();
  const { Bus } = await import('./bus');
  const onError = (error: unknown) => desktop.errors.push(error);
  const openBus = () => new Bus({ address: desktop.address, onError });
  const pixels = Uint8Array.from([1, 2, 3, 4]); // blue, green, red, alpha
  const image = createImages().fromPixels([{ width: 1, height: 1, scale: 1, pixels, alpha: 'straight' }]);
  return { image, createTray: createTrayFactory({ bus, openBus, appName: 'Halvana', onError }) };
}

const readMenu = async (panel: Bus, item: string) => {
  const call = { service: item, path: '/MenuBar', interface: MENU, member: 'GetLayout', signature: 'iias' };
  const [, [, , children]] = (await panel.call({ ...call, args: [0, -1, []] })) as [
    number,
    [number, unknown, unknown[]],
  ];
  return (children as [number, [string, unknown][], unknown[]][]).map(([id, properties, below]) => ({
    id,
    below: below.length,
    ...(Object.fromEntries(properties) as {
      label?: string;
      type?: string;
      enabled?: boolean;
      'toggle-state'?: number;
    }),
  }));
};
const clickEntry = (panel: Bus, item: string, id: number) =>
  panel.call({
    service: item,
    path: '/MenuBar',
    interface: MENU,
    member: 'Event',
    signature: 'isvu',
    args: [id, 'clicked', ['s', ''], 0],
  });

test('the panel gets icon, tooltip and menu; clicks come back', async () => {
  const panel = await playPanel();
  const { image, createTray } = await setup();
  const tray = createTray(image);
  const heard: string[] = [];
  tray.onClicked(() => heard.push('click'));
  tray.onDoubleClicked(() => heard.push('double'));
  tray.setTooltip('Halvana — 3 unread');
  const item = await until(() => panel.items[0], 'the registration');

  const place = { service: item, path: '/StatusNotifierItem', interface: 'org.freedesktop.DBus.Properties' };
  const [all] = await panel.bus.call({ ...place, member: 'GetAll', signature: 's', args: [ITEM] });
  const properties = Object.fromEntries(all as [string, unknown][]);
  expect(properties['ToolTip']).toEqual(['', [], 'Halvana — 3 unread', '']);
  expect(properties['Title']).toBe('Halvana — 3 unread');
  expect(properties['IconPixmap']).toEqual([[1, 1, Buffer.from([4, 3, 2, 1])]]);

  const click = { ...place, interface: ITEM, member: 'Activate', signature: 'ii', args: [0, 0] };
  await panel.bus.call(click);
  await panel.bus.call(click);
  expect(heard).toEqual(['click', 'click', 'double']);

  const entries: MenuEntry[] = [
    { label: 'do_not_disturb', isChecked: true, run: () => heard.push('quiet') },
    { type: 'separator' },
    { label: 'More', isEnabled: false, submenu: [{ label: 'Below' }] },
  ];
  tray.setMenu({ entries, popup: () => {} });
  const shown = await readMenu(panel.bus, item);
  expect(shown).toMatchObject([
    { label: 'do__not__disturb', 'toggle-state': 1, enabled: true },
    { type: 'separator' },
    { label: 'More', enabled: false, below: 1 },
  ]);

  // The entries change while the user looks at the old ones.
  tray.setMenu({ entries: [{ label: 'Quit', run: () => heard.push('quit') }], popup: () => {} });
  await clickEntry(panel.bus, item, shown[0]!.id);
  expect(heard.at(-1)).toBe('quiet');
});

test('the icon comes back after a restart of the panel, and goes when it is removed', async () => {
  const first = await playPanel();
  const { image, createTray } = await setup();
  const tray = createTray(image);
  const item = await until(() => first.items[0], 'the registration');
  expect(tray.isInPanel).toBe(true);
  first.bus.close();
  await until(() => !tray.isInPanel, 'the end of the panel');
  const second = await playPanel();
  await until(() => second.items.includes(item), 'the second registration');
  tray.destroy();
  await until(() => !second.bus.hasService(item), 'the end of the icon');
  expect(desktop.errors).toEqual([]);
});

test('a desktop without a tray refuses', async () => {
  const { image, createTray } = await setup();
  expect(() => createTray(image)).toThrow('no tray');
});
