// The first code of the application, and the only place that knows the desktop, the core and the local server.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createHost } from './host/host';
import { type OwnServerWishes, runApplication } from './main/core/wiring/run-application';
import { createEvent } from './shared/base/event';

const appFolder = resolve(import.meta.dirname, '../..'); // this file runs as dist/core/start.js
const {
  isRelease = false,
  bringsServer = false,
  version,
} = JSON.parse(readFileSync(join(appFolder, 'package.json'), 'utf8'));

const isPackaged = isRelease === true;
/** An older release asks so whether this one can run here. */
const isTrial = process.argv[2] === '--trial';
const userDataFolder = isTrial
  ? mkdtempSync(join(tmpdir(), 'halvana-trial-'))
  : (!isPackaged && process.env['HV_USER_DATA'] && resolve(process.env['HV_USER_DATA'])) || undefined;

const hostErrors = createEvent<unknown>(console.error);

async function startOwnServer(wishes: OwnServerWishes) {
  const { keepServerRunning } = await import('./local-server/program/keep-server');
  const program = join(appFolder, 'dist/server/main.js');
  // Beside the data and not in it, as for `npm start`: whichever of them starts first, the person has one server.
  const folder = `${wishes.userData} Server`;
  const { origin, pin } = await keepServerRunning({ ...wishes, program, folder, version, hasTerminal: false });
  return { origin, pin: pin() };
}

/** `npm start` keeps the server itself, and tells us here. */
function hearServerDamaged(listener: (folder: string) => void) {
  process.on('message', ({ damagedServer }: { damagedServer: string }) => listener(damagedServer));
  process.channel?.unref();
}

if (isTrial && userDataFolder) {
  process.on('exit', () => rmSync(userDataFolder, { recursive: true, force: true }));
  const { tryParts } = await import('./main/core/startup/release-trial');
  await tryParts({ appFolder, folder: userDataFolder });
}

await runApplication({
  host: createHost({ appFolder, isPackaged, userDataFolder, report: hostErrors.emit }),
  onHostError: hostErrors.on,
  environment: process.env,
  signals: process,
  ...(isPackaged && bringsServer && !isTrial && { startOwnServer }),
  ...(!isPackaged && { hearServerDamaged }),
  isTrial,
  hasTerminalLog: isTrial || process.argv.includes('--verbose'),
});
