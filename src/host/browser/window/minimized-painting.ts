// Frames for views that must go on working while the window is minimized. The browser draws none then, unless both
// the view and the shell page around it are made to believe that they have the focus.

import type { ShellConnection } from '../shell/shell-page';
import type { OsWindow } from './os-window';

type Painter = { emulate(on: boolean): void };
export type MinimizedPainting = ReturnType<typeof createMinimizedPainting>;
export type MinimizedPaintingDeps = {
  os: Pick<OsWindow, 'state' | 'onChanged'>;
  shell: Pick<ShellConnection, 'target'>;
};

export function createMinimizedPainting({ os, shell }: MinimizedPaintingDeps) {
  const wanting = new Set<Painter>();
  let emulated: ReadonlySet<Painter> = new Set();

  function update() {
    const before = emulated;
    emulated = new Set(os.state.state === 'minimized' ? wanting : []);
    const enabled = emulated.size > 0;
    if (enabled !== before.size > 0) shell.target?.send('Emulation.setFocusEmulationEnabled', { enabled });
    for (const page of emulated) if (!before.has(page)) page.emulate(true);
    for (const page of before) if (!emulated.has(page)) page.emulate(false);
  }
  os.onChanged(update);

  return Object.freeze({
    set(page: Painter, isWanted: boolean) {
      if (isWanted) wanting.add(page);
      else wanting.delete(page);
      update();
    },
  });
}
