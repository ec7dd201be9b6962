#!/usr/bin/env node
// Starts the application and the local server. Arguments go on to the application:
// `npm start -- --verbose` shows its log here too.
import './node-version.mjs';
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildIfStale } from './build.mjs';
import { getDictionariesBeside } from './dictionaries.mjs';
import { hasOtherServer, keepServerRunning } from './local-server.mjs';
import { ensureDesktop, ensurePackages, hasDisplay, root } from './setup.mjs';
import { buildTunnelProgramIfAble } from './tunnel-program.mjs';
import { productName, userDataFolder } from './user-data.mjs';
import { startVirtualDesktop } from './virtual-desktop.mjs';

ensureDesktop(); // first: whoever lacks a browser hears so at once, and not after minutes
ensurePackages();
await buildIfStale();
buildTunnelProgramIfAble();
getDictionariesBeside();

let core;
let hasServerFailed = false;
let damagedServer = null;
const [desktop, server] = await Promise.all([
  hasDisplay() ? null : startVirtualDesktop(),
  hasOtherServer() ? null : keepServerRunning(onServerFailure, { onDamaged: onServerDamaged }),
]);
// The application ends in its own order; this script only waits for it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    if (signal !== 'SIGINT') core.kill(signal); // the terminal gives Ctrl+C to both
  });
}
const logFile = join(userDataFolder(), 'logs/main.log');
console.log(`Starting ${productName}. Ctrl+C ends it. Its log is ${logFile}`);
start([process.execPath, 'dist/core/start.js', ...process.argv.slice(2)]);

function onServerFailure() {
  if (!core) process.exit(1);
  hasServerFailed = true;
  core.kill();
}

function onServerDamaged(folder) {
  damagedServer = folder;
  tellServerDamaged();
}

/** The window opens all the same, and says what helps. */
function tellServerDamaged() {
  if (damagedServer) core?.send({ damagedServer }, () => {}); // it may be ending
}

function start([program, ...words]) {
  let next = null;
  core = spawn(program, words, {
    cwd: root,
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    // Node looks up names with half of its threads, and takes their number only from here. With the usual four, two
    // names without an answer hold up every new connection.
    env: { UV_THREADPOOL_SIZE: '64', ...process.env, ...desktop?.environment, ...server?.environment },
  });
  tellServerDamaged();
  // An application that wants to start again leaves that to this script, which holds its terminal and its screen.
  core.on('message', ({ startAgain }) => {
    next = startAgain;
  });
  core.on('close', (status, signal) => {
    if (next) return start(next);
    server?.stop();
    process.exitCode = hasServerFailed ? 1 : (status ?? (signal ? 1 : 0));
    if (process.exitCode !== 0 && !hasServerFailed)
      console.error(`${productName} ended with a failure. See ${logFile}`);
  });
}
