// Chat sessions as the application runs them, with real engines, relay and account API. Only the desktop is played.
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { seal, unseal } from '../../host/desktop/secrets';
import { systemTimers } from '../../main/base/timing/timers';
import type { EngineFactory, EngineLocation } from '../../main/chat/engine/contract';
import { createEngineFactory } from '../../main/chat/engine/engine-factory';
import type { HvChatSessionDeps } from '../../main/chat/sessions/contract';
import { createHvChatSession } from '../../main/chat/sessions/session';
import type { SystemNotificationOptions } from '../../main/desktop/notifications/system-notice';
import { createEvent } from '../../shared/base/event';
import type { HvChatEvent } from '../../shared/chat/hvchat-events';
import type { HvChatState } from '../../shared/chat/hvchat-state';
import { until } from '../desk/private-desktop';
import { createKeptLog } from '../fixtures/kept-log';
import { signIn } from '../fixtures/scripted-desktop';
import { startTestServer, type TestServer } from '../fixtures/test-server';
import { watchFetch } from '../fixtures/watch-fetch';
import { ENGINE_FILE } from './engine-process';

export type ChatComputer = Awaited<ReturnType<typeof addChatComputer>>;
export type ChatComputerOptions = {
  accountId: string;
  userData?: string;
  engineFactory?: EngineFactory;
  binary?: () => EngineLocation;
  /** In place of the usual. */
  more?: Partial<HvChatSessionDeps>;
};

const KEY = randomBytes(32);
const rethrow = (error: unknown) => {
  throw error;
};

/** Somebody else to chat with. */
export async function addSari(rig: TestServer) {
  const { id: accountId } = rig.server.accounts.create({ email: 'sari@example.org', name: 'Sari' });
  const sari = await addChatComputer(rig, { accountId });
  await sari.enrol('Sari Wulandari');
  return sari;
}

export async function addChatComputer(rig: TestServer, options: ChatComputerOptions) {
  const { accountId, userData = mkdtempSync(join(tmpdir(), 'hv-chat-session-')) } = options;
  const login = await signIn(rig.server, accountId);
  const desk = {
    signedInId: accountId as string | null,
    dataVersion: 1,
    hasKeyring: true,
    isOnline: true,
    isLocked: false,
    isFocused: true,
    /** The clock is ahead by this. */
    aheadMs: 0,
    owner: 'ok' as 'ok' | 'mismatch',
  };
  const changes = createEvent<void>(rethrow);
  const gate = createEvent<void>(rethrow);
  const wakes = createEvent<void>(rethrow);
  const focus = createEvent<void>(rethrow);
  const notices: SystemNotificationOptions[] = [];
  const closedTags: string[] = [];
  const { fetch } = watchFetch(() => desk.isOnline);

  const { log, logged } = createKeptLog();
  const binary = options.binary ?? ((): EngineLocation => ({ available: true, path: ENGINE_FILE, sha256: '' }));
  const onChange = (listener: () => void) => gate.on(() => listener());

  const session = createHvChatSession({
    userData,
    clientVersion: '1.0.0',
    lang: () => 'en',
    previewAllowed: () => true,
    secrets: {
      isAvailable: () => desk.hasKeyring,
      encrypt: (text) => seal(KEY, text),
      decrypt: (bytes) => unseal(KEY, bytes),
    },
    apiUrl: rig.origin,
    fetch,
    resolveProxy: async () => 'DIRECT',
    lock: { isLocked: () => desk.isLocked, onChange },
    privacyScreen: { isActive: () => false, onChange },
    owner: { state: () => desk.owner, awaitingEvaluation: () => false, onChange: changes.on },
    windowFocused: () => desk.isFocused,
    showWindow: () => {},
    closeNotifications: (prefix) => closedTags.push(prefix),
    binary,
    endpoint: { url: rig.server.chat.url, pins: [], usable: true },
    now: () => Date.now() + desk.aheadMs,
    random: Math.random,
    timers: systemTimers,

    slot: randomBytes(6).toString('hex'),
    primary: true,
    accountId,
    account: {
      state: () => ({ signedInId: desk.signedInId, dataVersion: desk.dataVersion }),
      onChange: changes.on,
      accessToken: async () => login.access_token as string,
    },
    log,
    engineFactory: options.engineFactory ?? createEngineFactory({ binary, log, timers: systemTimers }),
    notify: { tagPrefix: 'hv-chat-test-', group: 'hv-chat-test', legacyGroup: null, label: () => null },
    showSystemNotification: (notice) => notices.push(notice),
    onWake: wakes.on,
    onWindowFocus: focus.on,
    ...options.more,
  });
  const events: HvChatEvent[] = [];
  const pushed: HvChatState[] = [];
  const opened: string[] = [];
  session.onEvent((event) => events.push(event));
  session.onChange((state) => pushed.push(state));
  session.onOpenRequest(({ conversationId }) => opened.push(conversationId));

  const { requests } = session;
  /** Fails unless the chat answers with success. */
  async function expectOk<Value>(answer: Promise<{ ok: true; value: Value } | { ok: false }>): Promise<Value> {
    const result = await answer;
    if (result.ok) return result.value;
    throw new Error(`${JSON.stringify(result)} ${JSON.stringify(session.state())}\n${logged.slice(-12).join('\n')}`);
  }
  const phase = (wanted: HvChatState['phase']) =>
    until(() => session.state().phase === wanted, `${wanted} after ${logged.slice(-8).join('\n')}`);

  return Object.freeze({
    accountId,
    userData,
    desk,
    session,
    requests,
    expectOk,
    notices,
    closedTags,
    logged,
    events,
    pushed,
    opened,
    phase,
    /** Of the conversation, oldest first. None in one that it does not know yet. */
    async texts(conversation_id: string) {
      const answer = await requests['hvchat:readMessages']({ conversation_id, limit: 200 });
      if (!answer.ok && answer.error === 'unknown_conversation') return [];
      return (await expectOk(Promise.resolve(answer))).messages.flatMap(({ text }) => text ?? []);
    },
    /** As its keyring does. */
    seal: (text: string) => seal(KEY, text),
    /** Joins the beta and takes a name; this computer becomes the account's first device. */
    async enrol(name: string) {
      session.start();
      await phase('no_access');
      await expectOk(requests['hvchat:joinBeta']());
      await phase('needs_enroll');
      await expectOk(requests['hvchat:setDisplayName'](name));
      await expectOk(requests['hvchat:enrollFirst']('First'));
      return session.state().accountId!;
    },
    tellAccount: () => changes.emit(),
    /** The account's data was read anew. */
    readAccount() {
      desk.dataVersion++;
      changes.emit();
    },
    setLocked(isLocked: boolean) {
      desk.isLocked = isLocked;
      gate.emit();
    },
    /** Takes the computer away, with all that it has stored. */
    async stop() {
      await session.dispose();
      rmSync(userData, { recursive: true, force: true });
    },
    wake: () => wakes.emit(),
    setFocused(isFocused: boolean) {
      desk.isFocused = isFocused;
      if (isFocused) focus.emit();
    },
  });
}

export async function startSessionWorld() {
  const rig = await startTestServer({ chatResetWaitMs: 0 });
  const computers: ChatComputer[] = [];

  async function add(options: ChatComputerOptions) {
    const computer = await addChatComputer(rig, options);
    computers.push(computer);
    return computer;
  }
  const newAccount = (name: string) =>
    rig.server.accounts.create({ email: `${randomBytes(6).toString('hex')}@example.org`, name }).id;

  return Object.freeze({
    rig,
    newAccount,
    add,
    /** A new account on a computer of its own, which is its first device. */
    async enrol(name: string, options: Partial<ChatComputerOptions> = {}) {
      const computer = await add({ accountId: newAccount(name), ...options });
      const id = await computer.enrol(name);
      return { ...computer, id };
    },
    /** Of two people, whose first one begins it. */
    async converse(one: ChatComputer, otherId: string) {
      const input = { kind: 'direct' as const, accounts: [otherId] };
      return (await one.expectOk(one.requests['hvchat:createConversation'](input))).conversation_id;
    },
    async stop() {
      await Promise.all(computers.map(({ session }) => session.dispose())); // two may share a folder
      for (const computer of computers) await computer.stop();
      await rig.stop();
      return rig.faults;
    },
  });
}
