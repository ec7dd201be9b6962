// What the application's icon in the desktop's dock shows besides itself, where the dock can: a number and a progress.
import type { Bus } from './bus';

export type DockIconDeps = {
  bus: Bus;
  /** Name of the application's desktop entry, without its ending: the dock finds the icon by it. */
  desktopEntry: string;
};

const DOCK = 'com.canonical.Unity'; // docks that show such things own this name
const INTERFACE = 'com.canonical.Unity.LauncherEntry';
const PATH = '/com/canonical/unity/launcherentry/1';

export function createDockIcon({ bus, desktopEntry }: DockIconDeps) {
  let count = 0;
  let progress: number | null = null;
  const describe = () => [
    `application://${desktopEntry}.desktop`,
    [
      ['count', ['x', count]],
      ['count-visible', ['b', count > 0]],
      ['progress', ['d', progress ?? 0]],
      ['progress-visible', ['b', progress !== null]],
    ],
  ];
  const tell = () => bus.emit(PATH, INTERFACE, 'Update', 'sa{sv}', describe());
  bus.serve(PATH, INTERFACE, {
    methods: { Query: { takes: '', gives: 'sa{sv}', run: describe } },
    signals: { Update: 'sa{sv}' },
  });
  // A dock that starts later, as after each lock of the screen, seldom asks.
  bus.followService(DOCK, (isRunning) => {
    if (isRunning && (count > 0 || progress !== null)) tell();
  });

  return Object.freeze({
    /** False: this desktop shows none. */
    setCount(next: number): boolean {
      count = next;
      if (!bus.hasService(DOCK)) return false;
      tell();
      return true;
    },
    /** From 0 to 1. 'busy' has no number, and the docks know no sign for that: the bar stays empty. */
    setProgress(next: number | 'busy' | null) {
      progress = next === 'busy' ? 0 : next;
      if (bus.hasService(DOCK)) tell();
    },
  });
}
