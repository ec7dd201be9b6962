// Runs the server until it is told to end, and says in the terminal how to reach it.
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PORTAL_PATHS } from '../../shared/online/account-contract';
import type { Account } from '../account/accounts';
import { readInstallId } from '../account/install-id';
import { MINUTE_MS } from '../frame/clock';
import { type LocalServerOptions, startLocalServer } from '../local-server';
import { parseChatSettings } from './chat-settings';
import { isSharedComputer } from './other-people';

export type ServeOptions = Pick<LocalServerOptions, 'folder' | 'port' | 'socket' | 'version'> & {
  ownUserData?: string;
};

const LINK_LIFE_MIN = 10;

export async function serve({ folder, port, socket, version, ownUserData }: ServeOptions) {
  const { isBetaOpen, resetWaitMs } = parseChatSettings(process.env);
  const server = await startLocalServer({
    folder,
    port,
    socket,
    version,
    isShared: isSharedComputer(),
    chatResetWaitMs: resetWaitMs,
    pagesFolder: join(import.meta.dirname, '../server-pages'), // as both lie in `dist`
    ownInstallId: () => (ownUserData ? readInstallId(ownUserData) : null),
  });
  if (server.configuration.read().chat_beta.quota_open !== isBetaOpen)
    server.configuration.change('chat_beta', { quota_open: isBetaOpen });
  const note = join(folder, 'running.json'); // of whoever keeps us running

  async function end() {
    // The next one waits for the port.
    writeFileSync(note, JSON.stringify({ processId: process.pid, port: server.port, isEnding: true }));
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
