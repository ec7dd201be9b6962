// Starts the application as `npm start` does, but on data of its own and with the practice pages as its services.
import './node-version.mjs';
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { ensureDesktop, ensurePackages, root } from './setup.mjs';
import { userDataFolder } from './user-data.mjs';

/** Its local server is one of its own too, and may run beside the usual one. */
const SERVER_PORT = '48621';

ensureDesktop();
ensurePackages();
const { runnerImport } = await import('vite');
const { module } = await runnerImport(join(root, 'src/testing/practice-pages/practice-by-hand.ts'));
const folder = `${userDataFolder()} Practice`;
const pages = await module.preparePractice(folder);
console.log('Practising: nothing here reaches a real person. Other commands need to be told its folder:');
console.log(`  HV_USER_DATA="${folder}" npm run token`);

const start = spawn(process.execPath, [join(root, 'scripts/start.mjs'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { HV_SERVER_PORT: SERVER_PORT, ...process.env, ...pages.environment, HV_USER_DATA: folder },
});
process.on('SIGINT', () => {}); // the terminal gives Ctrl+C to all, and the pages must outlive the application
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => start.kill(signal));
start.on('close', async (status) => {
  await pages.stop();
  process.exitCode = status ?? 1;
});
