// The browser's own developer tools, in a window of ours. They need a debugging port, so they exist only in development
// builds that ask for them with HV_DEVTOOLS=1; any other start opens no port.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page, Window, WindowOptions } from '../../api';

export type DeveloperToolsDeps = {
  profileFolder: string;
  createWindow: (options: WindowOptions) => Window;
  targetIdOf: (page: Page) => string | null;
  onClosed: (page: Page) => void;
};

export const TOOLS_SWITCHES = new Map([
  ['remote-debugging-port', '0'],
  ['remote-allow-origins', '*'], // the port, and with it the tools' own origin, is known only later
]);
const PARTITION = 'developer-tools'; // in memory

export function createDeveloperTools({ profileFolder, createWindow, targetIdOf, onClosed }: DeveloperToolsDeps) {
  const windows = new Map<Page, Window>();
  return Object.freeze({
    open(page: Page) {
      const targetId = targetIdOf(page);
      if (windows.has(page) || !targetId) return;
      const [port] = readFileSync(join(profileFolder, 'DevToolsActivePort'), 'utf8').split('\n');
      const title = `Developer tools - ${page.title}`;
      const window = createWindow({ kind: 'popup', title, page: { partition: PARTITION } });
      windows.set(page, window);
      window.onClosed(() => {
        windows.delete(page);
        onClosed(page);
      });
      const place = `127.0.0.1:${port}`;
      window.page?.load(`http://${place}/devtools/inspector.html?ws=${place}/devtools/page/${targetId}`);
    },
    close: (page: Page) => windows.get(page)?.destroy(),
  });
}
