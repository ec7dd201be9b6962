// For sets that need the real host without the application around it.
import { join, resolve } from 'node:path';
import type { Host } from '../../host/api';
import { createHost } from '../../host/host';
import { startPrivateDesktop } from '../desk/private-desktop';

export type Desktop = Awaited<ReturnType<typeof startPrivateDesktop>>;

/** The host is ready, and has no window yet. */
export async function withHost<Result>(
  measure: (host: Host, desktop: Desktop) => Promise<Result>,
  browserSwitches: readonly string[] = [],
): Promise<Result> {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen();
  let finish = () => {};
  const ended = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const host = createHost({
    appFolder: resolve(import.meta.dirname, '../../..'),
    userDataFolder: join(desktop.folder, 'data'),
    environment: desktop.environment,
    endProcess: finish,
  });
  for (const name of browserSwitches) host.app.setBrowserSwitch(name);
  try {
    await host.app.ready();
    return await measure(host, desktop);
  } finally {
    host.app.quit();
    await ended; // it still uses the screen
    await desktop.stop();
  }
}
