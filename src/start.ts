// The first code of the application, and the only place that knows both the desktop and the core.
import { resolve } from 'node:path';
import { createHost } from './host/host';
import { runApplication } from './main/core/run-application';

const appFolder = resolve(import.meta.dirname, '../..'); // this file runs as dist/core/start.js

await runApplication({ host: createHost({ appFolder }), environment: process.env, signals: process });
