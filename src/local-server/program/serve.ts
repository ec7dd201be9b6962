// Runs the server until it is told to end, and says in the terminal how to reach it.
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PORTAL_PATHS } from '../../shared/online/account-contract';
import type { Account } from '../account/accounts';
import { readInstallId } from '../account/install-id';
import { MINUTE_MS } from '../frame/clock';
import { startLocalServer } from '../local-server';
import { parseChatSettings } from './chat-settings';

export type ServeOptions = { folder: string; port: number; version?: string; ownUserData?: string };

const LINK_LIFE_MIN = 10;

export async function serve({ folder, port, version, ownUserData }: ServeOptions) {
  const { isBetaOpen, resetWaitMs } = parseChatSettings(process.env);
  const server = await startLocalServer({
    folder,
    port,
    version,
    chatResetWaitMs: resetWaitMs,
    pagesFolder: join(import.meta.dirname, '../server-pages'), // as both lie in `dist`
    ownInstallId: () => (ownUserData ? readInstallId(ownUserData) : null),
  });
  if (server.configuration.read().chat_beta.quota_open !== isBetaOpen)
    server.configuration.change('chat_beta', { quota_open: isBetaOpen });
  // Only its owner can write here, so whoever reads this knows that the port is not a stranger's.
  const note = join(folder, 'running.json');
  const facts = { processId: process.pid, port: server.port };
  writeFileSync(note, JSON.stringify(facts), { mode: 0o600 });

  async function end() {
    writeFileSync(note, JSON.stringify({ ...facts, isEnding: true })); // the next one waits for the port
    await server.stop();
    rmSync(note, { force: true });
    process.exit(0);
  }
  // `disconnect`: the script that started us is gone.
  for (const event of ['SIGINT', 'SIGTERM', 'SIGHUP', 'disconnect']) process.on(event, end);
  if (process.connected === false) await end();
  process.stdout.on('error', () => {}); // the terminal is gone

  function printOwnerLink(owner: Account | null) {
    if (!owner || server.accounts.passwordHashOf(owner.id)) return;
    server.handoffs.dropAll(owner.id);
    const { url } = server.handoffs.make(owner.id, PORTAL_PATHS.security, { lifeMs: LINK_LIFE_MIN * MINUTE_MS });
    console.log(
      `This link opens the portal as you, ${owner.email}, once in the next ${LINK_LIFE_MIN} minutes. ` +
        `Set a password there:\n  ${url}`,
    );
  }
  console.log(`The local server is at ${server.origin}, for assistants at ${server.origin}/mcp`);
  printOwnerLink(server.owner.get());
  server.owner.onArrived(printOwnerLink);
}
