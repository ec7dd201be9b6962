// The code of the shell page: the one page of the shell app, which draws a window and holds its views.
// Only the host calls it, and only through the browser's control connection.
import { createDesktopFunctions, type Tell } from './desktop-functions';
import { createShellFloatingBar } from './shell-floating-bar';
import { createShellNotice } from './shell-notice';
import { createShellPanels } from './shell-panels';
import { createShellPosters } from './shell-posters';
import { createShellScreens } from './shell-screens';
import { createShellViews } from './shell-views';
import { createShellWindow } from './shell-window';

if (!('HTMLControlledFrameElement' in globalThis)) {
  throw new Error('This browser cannot embed pages. Install a newer Chromium, Chrome or Edge.');
}
const BINDING = 'tellHost';
const world = globalThis as unknown as Record<string, unknown>;
const send = world[BINDING] as (text: string) => void;
const tell: Tell = (event, payload = null) => send(JSON.stringify([event, payload]));

const functions = {
  ...createShellViews(tell),
  ...createShellFloatingBar(tell),
  ...createShellNotice(),
  ...createShellPanels(tell),
  ...createShellPosters(),
  ...createShellScreens(tell),
  ...createShellWindow(tell),
  ...createDesktopFunctions(tell),
} as Record<string, (...args: unknown[]) => unknown>;

world['callShell'] = async (name: string, args: unknown[]) => {
  const run = functions[name];
  if (!run) throw new Error(`the shell page has no function "${name}"`);
  return await run(...args);
};
