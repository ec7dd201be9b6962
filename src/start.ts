// The first code of the application, and the only place that knows both the desktop and the core.
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { createHost } from './host/host';
import { runApplication } from './main/core/wiring/run-application';
import { createEvent } from './shared/base/event';

const appFolder = resolve(import.meta.dirname, '../..'); // this file runs as dist/core/start.js
const { isRelease = false } = JSON.parse(readFileSync(join(appFolder, 'package.json'), 'utf8'));

const isPackaged = isRelease === true;
const userDataFolder =
  (!isPackaged && process.env['HV_USER_DATA'] && resolve(process.env['HV_USER_DATA'])) || undefined;

const hostErrors = createEvent<unknown>(console.error);

await runApplication({
  host: createHost({ appFolder, isPackaged, userDataFolder, report: hostErrors.emit }),
  onHostError: hostErrors.on,
  environment: process.env,
  signals: process,
  hasTerminalLog: process.argv.includes('--verbose'),
});
