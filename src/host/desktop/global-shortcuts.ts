// Keys that work wherever the focus is. Where the desktop offers no way, registering answers false.

import type { GlobalShortcuts } from '../api';
import { attempt } from '../attempt';
import { type Accelerator, parseAccelerator } from './accelerator';

/** One way to get the keys; `grab` answers how to give them back, or null when another program has them. */
export type KeySource = {
  readonly isOpen: boolean;
  open(): Promise<void>;
  grab(accelerator: Accelerator, run: () => void): Promise<(() => void) | null>;
};
export type GlobalShortcutsDeps = {
  /** The first that opens is used. */
  sources: readonly KeySource[];
  onError: (error: unknown) => void;
};

/** The same for all ways to write it: one key given twice would do two things, and go for both with the first. */
const nameOf = ({ modifiers, key }: Accelerator) => [...[...modifiers].sort(), key].join('+');

export function createGlobalShortcuts({ sources, onError }: GlobalShortcutsDeps) {
  const releases = new Map<string, () => void>();

  const globalShortcuts: GlobalShortcuts = Object.freeze({
    async register(text: string, run: () => void) {
      const accelerator = parseAccelerator(text);
      const name = nameOf(accelerator);
      if (releases.has(name)) return false;
      releases.set(name, () => {}); // nobody else can have it while the desktop thinks
      const callSafely = () => attempt(run, onError);
      let release: (() => void) | null | undefined;
      try {
        release = await sources.find(({ isOpen }) => isOpen)?.grab(accelerator, callSafely);
      } finally {
        if (release) releases.set(name, release);
        else releases.delete(name);
      }
      return Boolean(release);
    },
    unregister(text: string) {
      const name = nameOf(parseAccelerator(text));
      releases.get(name)?.();
      releases.delete(name);
    },
  });

  return Object.freeze({
    globalShortcuts,
    /** Before `ready`: the core registers right after it. */
    async start() {
      for (const source of sources) {
        await source.open();
        if (source.isOpen) return;
      }
    },
  });
}
