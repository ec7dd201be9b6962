import { expect, test } from 'vitest';
import type { Page } from '../../../../host/api';
import { CoreError } from '../../../../shared/base/core-error';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { testService } from '../../../../testing/fixtures/test-views';
import { WILLING_GUARD } from '../../../../testing/fixtures/willing-guard';
import { nullLogger } from '../../../base/logging/logger';
import type { ServiceAdapter } from '../../automation/adapter';
import { AutomationError } from '../../automation/errors';
import { createPageDriver, type PageDriver } from '../../automation/page-driver';
import type { SendGuardExec, SendGuardTicket } from '../../send-guard/send-ticket';
import type { ExecRequest } from './exec-request';
import { createCommandExecutor } from './executor';
import type { ExecutorDeps } from './executor-deps';

const fails = (code: string) => Promise.reject(new AutomationError(code, () => 'no'));

type Changes = {
  adapter?: Partial<ServiceAdapter>;
  views?: Partial<ExecutorDeps['views']>;
  wake?: () => Promise<unknown>;
  sendGuard?: ReturnType<ExecutorDeps['sendGuard']>;
};

/** `steps` tells what happened to the view, the page and the ticket. */
function setup({ adapter: own, views, wake, sendGuard = WILLING_GUARD }: Changes = {}) {
  const timers = createManualTimers(1_000_000);
  const steps: string[] = [];
  const note = (step: string) => () => void steps.push(step);
  const services = ['whatsapp', 'telegram', 'slack'].map((type) =>
    testService(type, { type, ai: { read: true, send: true } }),
  );
  let openChat = 'Own';
  const adapter: ServiceAdapter = {
    type: 'any',
    commands: [],
    guarded: true,
    selectorVersion: 'v1',
    parseSendTarget: (digits) => ({ kind: 'phone', digits }),
    parseReadTarget: (name) => ({ kind: 'name', name }),
    async sendMessage() {
      steps.push('send');
      openChat = 'Other';
      return { status: 'sent', chat: 'Other' };
    },
    readConversation: () => fails('chat_not_found'),
    currentChat: async () => ({ title: openChat, key: null }),
    async restoreChat(_driver, { title }) {
      steps.push('restore');
      openChat = title ?? '';
    },
    closeChat: async () => note('close')(),
    ...own,
  };
  const { execute } = createCommandExecutor({
    registry: { list: () => services, get: (id) => services.find((one) => one.id === id) },
    runtime: { get: () => undefined },
    views: {
      automation: {
        async withLease(_id, _limitMs, work) {
          await wake?.();
          steps.push('lease');
          try {
            return await work({} as Page);
          } finally {
            steps.push('unlease');
          }
        },
        async acquireAutomation() {
          steps.push('hold');
          return note('unhold');
        },
      },
      pageOf: () => ({}) as Page,
      active: () => null,
      isInUse: () => false,
      ...views,
    },
    homeUrl: ({ url }) => url,
    adapters: new Map(['whatsapp', 'telegram'].map((type) => [type, async () => adapter])),
    createDriver: () => ({}) as PageDriver,
    sendGuard: () => sendGuard,
    draftSafe: { keep() {}, forget() {}, find: () => null },
    onDraftLeft() {},
    sentBy: () => null,
    lang: () => 'id',
    now: timers.monotonicMs,
    timers,
    log: nullLogger,
  });

  const ticket = (instanceId: string, claim: SendGuardExec['claim'] = () => null): SendGuardTicket => ({
    kind: 'ticket',
    instanceId,
    exec: { claim } as SendGuardExec,
    commit: note('commit'),
    release: note('release'),
  });
  const run = (changes: Partial<ExecRequest> = {}, signal = new AbortController().signal) =>
    execute(
      {
        commandId: 'id',
        type: 'message.send',
        service: null,
        account: 'whatsapp',
        payload: { to: '6281200001234', text: 'Hello' },
        deadline: timers.monotonicMs() + 60_000,
        origin: 'ai',
        sendGuard: ticket('whatsapp'),
        ...changes,
      },
      signal,
    );
  return { run, ticket, steps, timers };
}

test("the result does not wait for the user's chat, but the next command does, also after a waiter gave up", async () => {
  let endRestore = () => {};
  const restoreChat = () =>
    new Promise<void>((resolve) => {
      endRestore = resolve;
    });
  const { run, steps, timers } = setup({ adapter: { restoreChat } });
  expect(await run()).toMatchObject({ ok: true, result: { status: 'sent' }, diag: { sel: 'v1' } });

  const impatient = run();
  await timers.advanceAsync(60_000);
  expect(await impatient).toMatchObject({ code: 'not_sent', message: 'The command took too long' });
  const next = run();
  await timers.advanceAsync(0);
  expect(steps.splice(0)).toEqual(['lease', 'hold', 'send', 'commit', 'release']);

  endRestore(); // the user's chat has not come back, so the command's is closed
  await next;
  expect(steps.slice(0, 6)).toEqual(['close', 'unhold', 'unlease', 'lease', 'hold', 'send']);
});

test.each<[string, Partial<ExecRequest>, string]>([
  ['a deadline that has passed', { deadline: 0 }, 'expired'],
  ['a member too many', { payload: { to: '1', text: 'x', more: 1 } }, 'invalid_payload'],
  ['a text of blanks', { payload: { to: '1', text: ' \n ' } }, 'invalid_payload'],
  ['no permission for the dashboard', { origin: 'web' }, 'permission_denied'],
  ['a locked service', { excludeAccounts: ['whatsapp'] }, 'permission_denied'],
  ['no adapter', { account: 'slack' }, 'unsupported'],
  ["another service's ticket", { account: 'telegram' }, 'not_sent'],
])('%s touches no page and releases the ticket', async (_name, request, code) => {
  const { run, steps } = setup();
  expect([await run(request), steps]).toMatchObject([{ code }, ['release']]);
});

test.each([
  ['ai', /^The payload is not valid: to$/],
  ['web', /^payload tidak valid: to$/],
] as const)('the reason of a failure is in the language of who reads it, here "%s"', async (origin, message) => {
  const outcome = await setup().run({ origin, payload: { to: 1, text: 'x' } });
  expect(outcome).toMatchObject({ message: expect.stringMatching(message) });
});

test.each([
  [{}, 'release', 'not_sent'],
  [{ fired: true }, 'commit', 'failed'],
  [{ risky: true }, 'commit', 'failed'],
])('a send that fails with the progress %j gives the chat back and ends in %s, as "%s"', async (reached, end, code) => {
  const sendMessage: ServiceAdapter['sendMessage'] = (_driver, { progress }) => {
    Object.assign(progress!, reached);
    throw new Error('the page said something private');
  };
  const { run, steps } = setup({ adapter: { sendMessage } });
  expect(await run()).toMatchObject({ code, message: 'The automation had an internal error' });
  expect(steps).toEqual(['lease', 'hold', 'restore', 'unhold', 'unlease', end]);
});

test('a page that loads anew under a command is no internal error', async () => {
  const page = { mainFrame: { runIsolated: () => Promise.reject(new Error('uniqueContextId not found')) } };
  const sendMessage = () => createPageDriver(page as unknown as Page).evaluate<never>('() => 0');
  expect(await setup({ adapter: { sendMessage } }).run()).toMatchObject({
    code: 'not_sent',
    message: expect.stringContaining('loaded anew'),
  });
});

test('a send is claimed before it reaches an adapter that does not claim it itself', async () => {
  const { run, ticket, steps } = setup({ adapter: { guarded: false } });
  const refusing = ticket('telegram', () => ({
    kind: 'rejected',
    code: 'rate_limited',
    check: 'claim',
    message: 'Later',
    retryAt: 2_000_000,
  }));
  expect(await run({ account: 'telegram', sendGuard: refusing })).toMatchObject({
    code: 'rate_limited',
    retryAt: 2_000_000,
    diag: { step: 'guard' },
  });
  expect(steps).not.toContain('send');
});

test('a command cancelled while its view wakes ends at once, and never touches the page', async () => {
  let beReady = () => {};
  const { run, steps, timers } = setup({
    wake: () =>
      new Promise<void>((resolve) => {
        beReady = resolve;
      }),
  });
  const cancel = new AbortController();
  const outcome = run({}, cancel.signal);
  await timers.advanceAsync(0);
  cancel.abort();
  expect(await outcome).toMatchObject({ code: 'interrupted' });
  beReady();
  await timers.advanceAsync(0);
  expect(steps).toEqual(['release', 'lease', 'unlease']);
});

test('a view that does not get ready is told by its own code', async () => {
  const answerTo = (code: string) => setup({ wake: () => Promise.reject(new CoreError(code, '')) }).run();
  expect([await answerTo('service_disabled'), await answerTo('transfer_in_progress')]).toMatchObject([
    { code: 'service_not_found', message: expect.stringContaining('switched this service off') },
    { code: 'transfer_in_progress', message: expect.stringContaining('to another computer') },
  ]);
});

test('an open chat is read without taking the page over; a fast path that fails is passed by', async () => {
  const read = { type: 'conversation.read', payload: { chat: 'Own' } } as const;
  const open = setup({ adapter: { readIfOpen: async () => ({ chat: 'Own', messages: [] }) } });
  expect([await open.run(read), open.steps]).toMatchObject([{ ok: true }, ['lease', 'unlease']]);
  expect(await setup({ adapter: { readIfOpen: () => fails('failed') } }).run(read)).toMatchObject({
    code: 'chat_not_found',
  });
});

test('a read by number tells the guard who has written, under the name and the number', async () => {
  const heard: unknown[][] = [];
  const { run } = setup({
    adapter: {
      parseReadTarget: (digits) => ({ kind: 'phone', digits }),
      async readConversation(_driver, _request, { command }) {
        command.onLastIncoming('Sari', 5);
        return { chat: 'Sari', messages: [] };
      },
    },
    sendGuard: { ...WILLING_GUARD, observeIncoming: (...told) => void heard.push(told) },
  });
  expect(await run({ type: 'conversation.read', payload: { chat: '6281200001234' } })).toMatchObject({ ok: true });
  expect(heard).toEqual([
    ['whatsapp', 'Sari', 5],
    ['whatsapp', '6281200001234', 5],
  ]);
});

test('an unread list only looks at a page in use, and outlives a service that fails', async () => {
  const { run, steps } = setup({
    views: { isInUse: (id) => id === 'whatsapp' },
    adapter: { listUnreadChats: () => fails('timeout'), readChatList: async () => null },
  });
  const entry = (type: string) => ({ service: type, account: type, name: `Service ${type}`, unread: 0 });
  expect(await run({ type: 'unread.list', account: null, payload: { include_chats: true } })).toEqual({
    ok: true,
    result: {
      total: 0,
      services: [{ ...entry('whatsapp'), chats_skipped: 'in_use' }, entry('telegram'), entry('slack')],
    },
    diag: expect.objectContaining({ step: 'unread_list' }),
  });
  expect(steps).toEqual(['lease', 'unlease']);
});
