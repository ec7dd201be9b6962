// The chat accounts of one computer as the application runs them: real engines, relay, account API and sealed files. The
// desktop and the sign-in of the computer's own account are played.
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { seal, unseal } from '../../host/desktop/secrets';
import { systemTimers } from '../../main/base/timing/timers';
import { createChatManager } from '../../main/chat/accounts/chat-manager';
import { createPrimaryAccountPort } from '../../main/chat/accounts/primary-port';
import type { EngineLocation } from '../../main/chat/engine/contract';
import { createEngineFactory } from '../../main/chat/engine/engine-factory';
import { createChatLogins } from '../../main/chat/logins/chat-logins';
import type { SystemNotificationOptions } from '../../main/desktop/notifications/system-notice';
import { createEvent } from '../../shared/base/event';
import type { HvChatResult } from '../../shared/chat/chat-result';
import type { HvChatAccounts, HvChatPhase } from '../../shared/chat/hvchat-state';
import type { AccountState } from '../../shared/online/account-state';
import { until } from '../desk/private-desktop';
import { createKeptLog } from '../fixtures/kept-log';
import { signIn } from '../fixtures/scripted-desktop';
import { startTestServer } from '../fixtures/test-server';
import { watchFetch } from '../fixtures/watch-fetch';
import { ENGINE_FILE } from './engine-process';

const KEY = randomBytes(32);
const rethrow = (error: unknown) => {
  throw error;
};

export async function startChatAccounts() {
  const rig = await startTestServer();
  const { server } = rig;
  const userData = mkdtempSync(join(tmpdir(), 'hv-chat-accounts-'));
  const own = rig.account();
  const login = await signIn(server, own.id);
  const desk = { isSignedIn: true, isOnline: true, isLocked: false, pin: null as string | null };
  const accountChanged = createEvent<AccountState>(rethrow);
  const signedOut = createEvent<'logout' | 'ended'>(rethrow);
  const gate = createEvent<never>(rethrow);
  const wakes = createEvent<void>(rethrow);
  const notices: SystemNotificationOptions[] = [];
  const opened: string[] = [];
  const { fetch } = watchFetch(() => desk.isOnline);

  const status = () =>
    ({
      phase: desk.isSignedIn ? 'signed_in' : 'signed_out',
      account: desk.isSignedIn ? own : null,
      desktopClientId: desk.isSignedIn ? login.desktop_client_id : null,
      offline: !desk.isOnline,
    }) as AccountState;
  const account = {
    status,
    signedInAs: () => status().account,
    onChange: accountChanged.on,
    onSignedOut: signedOut.on,
    installId: () => login.installId as string,
    accessToken: async () => (desk.isSignedIn ? (login.access_token as string) : null),
    desktopMe: () => null,
    readAgain: async () => {},
    openPortal: async () => void opened.push('portal'),
  };
  const { log, logged } = createKeptLog();
  const binary = (): EngineLocation => ({ available: true, path: ENGINE_FILE, sha256: '' });
  const given = {
    userData,
    secrets: {
      isAvailable: () => true,
      encrypt: (text: string) => seal(KEY, text),
      decrypt: (bytes: Uint8Array) => unseal(KEY, bytes),
    },
    fetch,
    owner: { state: () => 'ok' as const, awaitingEvaluation: () => false, onChange: () => () => {} },
    openExternal: async (address: string) => void opened.push(address),
    openPrivately: async (address: string) => void opened.push(address),
    onWake: wakes.on,
    onWindowFocus: () => () => {},
    now: Date.now,
    random: () => 0,
    timers: systemTimers,
    log,
  };

  function begin() {
    const logins = createChatLogins({
      ...given,
      app: { version: '1.0.0' },
      urls: { api: rig.origin, app: rig.origin, overridden: true },
      account,
      hub: { onAccountChanged: () => () => {} },
    });
    const manager = createChatManager({
      ...given,
      clientVersion: '1.0.0',
      lang: () => 'en',
      previewAllowed: () => true,
      apiUrl: rig.origin,
      resolveProxy: async () => 'DIRECT',
      lock: {
        isLocked: () => desk.isLocked,
        onChange: gate.on,
        status: () => ({
          configured: desk.pin !== null,
          locked: false,
          method: 'pin',
          failedAttempts: 0,
          retryAt: null,
        }),
        unlock: async (pin) => (pin === desk.pin ? { ok: true } : { ok: false, reason: 'wrong', retryAt: null }),
      },
      privacyScreen: { isActive: () => false, onChange: gate.on },
      windowFocused: () => false,
      showWindow() {},
      closeNotifications() {},
      binary,
      endpoint: { url: server.chat.url, pins: [], usable: true },
      account,
      primaryAccount: createPrimaryAccountPort(account),
      logins,
      engineFactoryFor: (engineLog) => createEngineFactory({ binary, log: engineLog, timers: systemTimers }),
      showSystemNotification: (notice) => notices.push(notice),
      activations: { register: () => () => {} },
      keyboard: { bind() {} },
      platform: 'linux',
      isPortalGuarded: () => false,
      appUrl: rig.origin,
    });
    logins.start();
    manager.start();
    return { logins, manager };
  }
  let run = begin();
  const accounts = async (): Promise<HvChatAccounts> => run.manager['hvchat:readAccounts']();

  async function expectOk<Value>(answer: HvChatResult<Value> | Promise<HvChatResult<Value>>): Promise<Value> {
    const result = await answer;
    if (result.ok) return result.value;
    throw new Error(`${JSON.stringify(result)}\n${logged.slice(-12).join('\n')}`);
  }
  const phase = (slot: string, wanted: HvChatPhase) =>
    until(() => run.manager.state(slot)?.phase === wanted, `${wanted} after ${logged.slice(-8).join('\n')}`, 60_000);

  return {
    rig,
    userData,
    desk,
    notices,
    opened,
    logged,
    accounts,
    expectOk,
    phase,
    get manager() {
      return run.manager;
    },
    /** Joins the beta and takes a name; this computer becomes the account's first device. Answers its chat id. */
    async enrol(slot: string, name: string) {
      const { manager } = run;
      await until(() => ['no_access', 'needs_enroll'].includes(manager.state(slot)?.phase ?? ''), 'the chat', 60_000);
      if (manager.state(slot)!.phase === 'no_access') await expectOk(manager['hvchat:joinBeta'](slot));
      await phase(slot, 'needs_enroll');
      await expectOk(manager['hvchat:setDisplayName'](slot, name));
      await expectOk(manager['hvchat:enrollFirst'](slot, 'Desk'));
      await phase(slot, 'ready');
      return manager.state(slot)!.accountId!;
    },
    /** Adds an account that may chat, as a person does in the browser. Answers its slot. */
    async add(name: string) {
      const { id } = server.accounts.create({ email: `${name.toLowerCase()}@example.org`, name });
      server.chat.beta.invite(id);
      const known = (await accounts()).accounts.length;
      const { userCode } = await expectOk(run.manager['hvchat:addAccountStart'](null));
      server.deviceCodes.approve(userCode, id);
      return until(async () => (await accounts()).accounts[known]?.slot, `the account ${name}`);
    },
    setLocked(isLocked: boolean) {
      desk.isLocked = isLocked;
      gate.emit(undefined as never);
    },
    async signOut() {
      desk.isSignedIn = false;
      signedOut.emit('logout');
      accountChanged.emit(status());
    },
    async restart() {
      await Promise.all([run.manager.stop(), run.logins.stop()]);
      run = begin();
    },
    async stop() {
      await Promise.all([run.manager.stop(), run.logins.stop()]);
      await rig.stop();
      rmSync(userData, { recursive: true, force: true });
      return rig.faults;
    },
  };
}
