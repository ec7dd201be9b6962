// Starts the application. Arguments go on to it: `npm start -- --verbose` shows its log here too.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { buildIfStale } from './build.mjs';
import { ensureDesktop, ensurePackages, hasDisplay, root } from './setup.mjs';
import { productName, userDataFolder } from './user-data.mjs';

ensurePackages();
ensureDesktop();
await buildIfStale();

const screen = hasDisplay() ? null : await startScreen();
let core;
// The application ends in its own order; this script only waits for it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    if (signal !== 'SIGINT') core.kill(signal); // the terminal gives Ctrl+C to both
  });
}
const logFile = join(userDataFolder(), 'logs/main.log');
console.log(`Starting ${productName}. Ctrl+C ends it. Its log is ${logFile}`);
start([process.execPath, 'dist/core/start.js', ...process.argv.slice(2)]);

function start([program, ...words]) {
  let next = null;
  core = spawn(program, words, {
    cwd: root,
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    // Node looks up names with half of its threads, and takes their number only from here. With the usual four, two
    // names without an answer hold up every new connection.
    env: { UV_THREADPOOL_SIZE: '64', ...process.env, ...screen?.environment },
  });
  // An application that wants to start again leaves that to this script, which holds its terminal and its screen.
  core.on('message', ({ startAgain }) => {
    next = startAgain;
  });
  core.on('close', (status, signal) => {
    if (next) return start(next);
    screen?.stop();
    process.exitCode = status ?? (signal ? 1 : 0);
    if (process.exitCode !== 0) console.error(`${productName} ended with a failure. See ${logFile}`);
  });
}

async function startScreen() {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1440x900x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'pipe', 'ignore'],
    detached: true, // Ctrl+C must not take the screen from the application
  });
  const display = await new Promise((resolve, reject) => {
    createInterface({ input: server.stdout }).once('line', resolve);
    server.once('exit', (status) => reject(new Error(`Xvfb ended with ${status}`)));
  });
  server.unref();
  server.stdout.destroy();
  console.log(
    `No screen here: the window is on the virtual screen :${display}. See it with: npm run picture -- FILE.png`,
  );
  return { environment: { DISPLAY: `:${display}` }, stop: () => server.kill() };
}
