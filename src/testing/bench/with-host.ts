// For sets that need the real host without the application around it.
import { join, resolve } from 'node:path';
import type { Host } from '../../host/api';
import { createHost } from '../../host/host';
import { startPrivateDesktop } from '../desk/private-desktop';

/** The host is ready, and has no window yet. */
export async function withHost<Result>(measure: (host: Host) => Promise<Result>): Promise<Result> {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen();
  const host = createHost({
    appFolder: resolve(import.meta.dirname, '../../..'),
    userDataFolder: join(desktop.folder, 'data'),
    environment: desktop.environment,
    endProcess() {},
  });
  try {
    await host.app.ready();
    return await measure(host);
  } finally {
    host.app.exit(0);
    await desktop.stop();
  }
}
