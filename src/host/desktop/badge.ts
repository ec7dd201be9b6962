// The number on the application's icon in the desktop's dock, where the dock shows one.
import type { Bus } from './bus';

export type BadgeDeps = {
  bus: Bus;
  /** Name of the application's desktop entry, without its ending: the dock finds the icon by it. */
  desktopEntry: string;
};

const DOCK = 'com.canonical.Unity'; // docks that show such numbers own this name
const INTERFACE = 'com.canonical.Unity.LauncherEntry';
const PATH = '/com/canonical/unity/launcherentry/1';

export function createBadge({ bus, desktopEntry }: BadgeDeps) {
  let count = 0;
  const describe = () => [
    `application://${desktopEntry}.desktop`,
    [
      ['count', ['x', count]],
      ['count-visible', ['b', count > 0]],
    ],
  ];
  bus.serve(PATH, INTERFACE, {
    methods: { Query: { takes: '', gives: 'sa{sv}', run: describe } }, // a dock that starts later asks
    signals: { Update: 'sa{sv}' },
  });

  return Object.freeze({
    /** False: this desktop shows none. */
    setCount(next: number): boolean {
      count = next;
      if (!bus.hasService(DOCK)) return false;
      bus.emit(PATH, INTERFACE, 'Update', 'sa{sv}', describe());
      return true;
    },
  });
}
