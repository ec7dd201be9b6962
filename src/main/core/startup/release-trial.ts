// Shows whether a release can run on this computer, before it takes an older one's place: reads all of its code, and
// runs each of its programs once. `run-application.ts` then puts the application together, as far as that goes unseen.
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

export type TrialFacts = {
  appFolder: string;
  /** For what the programs write. */
  folder: string;
};

/** Its answer shows that SQLite works, too. */
function tryChatEngine(programs: string, folder: string) {
  const params = {
    db_path: join(folder, 'chat/engine.db'),
    db_key_hex: '0'.repeat(64),
    account_id: '00000000-0000-4000-8000-000000000000',
    endpoint: { url: 'ws://127.0.0.1:9/', pins: [] }, // where nobody listens
    client_version: '0.0.0',
  };
  const input = `${JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'init', params })}\n`;
  const { stdout, stderr, error } = spawnSync(join(programs, 'hvchat-engine'), { input, encoding: 'utf8' });
  if (!stdout?.includes('"result"')) throw error ?? new Error(`The chat engine does not start:\n${stdout}${stderr}`);
}

async function tryLocalServer(program: string, folder: string) {
  const words = [program, '--folder', join(folder, 'server'), '--port', '0'];
  const server = spawn(process.execPath, words, { stdio: ['ignore', 'pipe', 'inherit'] });
  server.stdout.once('data', () => server.kill()); // its address: it runs
  const [status] = await once(server, 'exit');
  if (status !== 0) throw new Error('The local server does not start');
}

export async function tryParts({ appFolder, folder }: TrialFacts) {
  const code = join(appFolder, 'dist/core');
  const isPart = (name: string) => name.endsWith('.js') && name !== 'start.js'; // which waits for this
  for (const file of readdirSync(code).filter(isPart)) {
    await import(/* @vite-ignore */ pathToFileURL(join(code, file)).href);
  }
  const programs = join(appFolder, 'resources/bin');
  execFileSync(join(programs, 'hv-tunnel'), ['--version'], { stdio: 'ignore' });
  tryChatEngine(programs, folder);
  const server = join(appFolder, 'dist/server/main.js');
  if (existsSync(server)) await tryLocalServer(server, folder);
}
