// The part of a desktop that shows tray icons, and the person who uses the application's menu there.
import type { Application } from './application';
import { until } from './private-desktop';

const WATCHER = 'org.kde.StatusNotifierWatcher';

/** Before the application starts. */
export async function playTray(desktop: Application['desktop']) {
  const items: string[] = [];
  const panel = await desktop.own(WATCHER);
  panel.serve('/StatusNotifierWatcher', WATCHER, {
    methods: { RegisterStatusNotifierItem: { takes: 's', gives: '', run: (name: string) => void items.push(name) } },
  });

  const call = (member: string, signature: string, args: unknown[]) =>
    panel.call({
      service: items.at(-1)!,
      path: '/MenuBar',
      interface: 'com.canonical.dbusmenu',
      member,
      signature,
      args,
    });

  async function find(label: string) {
    if (items.length === 0) return undefined;
    const [, layout] = await call('GetLayout', 'iias', [0, -1, []]);
    const [, , entries] = layout as [number, unknown, Array<[number, Array<[string, unknown]>]>];
    return entries.find(([, properties]) => Object.fromEntries(properties)['label'] === label);
  }

  return {
    /** Waits for the entry. */
    async click(label: string) {
      const [id] = await until(() => find(label), `"${label}" in the tray`);
      await call('Event', 'isvu', [id, 'clicked', ['s', ''], 0]);
    },
  };
}
