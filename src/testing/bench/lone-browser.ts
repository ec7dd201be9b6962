// The judge of the application: the same browser by itself, in a window on a desktop like the application's.
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { findBrowser } from '../../host/browser/process/find-browser';
import { startPrivateDesktop } from '../desk/private-desktop';

export async function prepareLoneBrowser() {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen('1440x900');
  desktop.start('openbox', []);
  const { file } = findBrowser({ platform: process.platform, environment: process.env });
  const switches = [
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    `--user-data-dir=${join(desktop.folder, 'browser')}`,
    '--window-size=1280,800',
    '--password-store=basic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--hide-crash-restore-bubble',
  ];
  return {
    /** A tab for each address; the first one is in front. */
    start: (addresses: readonly string[]) => desktop.start(file, [...switches, ...addresses]),
    stop: desktop.stop,
  };
}

export async function endProgram(child: ChildProcess) {
  child.kill('SIGTERM');
  if (child.exitCode === null && child.signalCode === null) await once(child, 'exit');
}
