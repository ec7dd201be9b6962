// `npm run server` runs the local server alone; `npm run token` makes a token for an assistant.
import './node-version.mjs';
import { spawnSync } from 'node:child_process';
import { buildIfStale } from './build.mjs';
import { commandWords, keepServerRunning } from './local-server.mjs';
import { ensurePackages } from './setup.mjs';

ensurePackages();
await buildIfStale();

const words = process.argv.slice(2);
if (words[0] === 'token') {
  process.exitCode = spawnSync(process.execPath, await commandWords(...words), { stdio: 'inherit' }).status ?? 1;
} else {
  const server = await keepServerRunning(() => process.exit(1), { isAlone: true });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, server.stop);
}
