/*
 * Drives the dispatcher from delivered command to answered frame, with a rig in place of the hub,
 * the executor and the clock. A test delivers commands, ends the executor's runs by their index in
 * rig.runs, and compares what rig.told lists for a command, such as an ack followed by a result.
 * The journal and the activity list live in a temporary folder, so a second rig made on the same
 * folder plays the application after a restart. Conditions such as a full disk or a locked service
 * are set by changing rig.world while the rig is in use. The send guard's tests swap in a guard
 * that answers when the test says so.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import { createTestDispatcher, type TestDispatcher } from '../../../../testing/fixtures/test-dispatcher';
import type { GuardCommand, SendGuardExec, SendGuardRejection, SendGuardTicket } from '../../send-guard/send-ticket';
import type { ExecOutcome, SendRequest } from '../executor/exec-request';

/**
 * A new folder for each test, shared by all rigs within it. Two calls of setup() in one test
 * therefore see the same journal, which the crash tests depend on.
 */
let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'hv-commands-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));
const setup = () => createTestDispatcher(folder);

/**
 * Takes any string, so that tests can also pass codes the dispatcher does not know.
 */
const failed = (code: string): ExecOutcome => ({ ok: false, code, message: 'no' });
/**
 * Spread into a command to make it come from the dashboard. Without it the tests speak for the
 * assistant.
 */
const web = { origin: 'web' } as const;
const member = { ok: true, actor: { kind: 'member', id: '00000000-0000-4000-8000-000000000001' } } as const;
const read = (payload: object = {}) => ({ type: 'conversation.read', payload: { chat: 'Sari', ...payload } });
/**
 * The account is null because the list covers several services. Asking for the chats as well makes
 * it wait for their pages, which the tests of the queue use.
 */
const unreadChats = { type: 'unread.list', account: null, payload: { include_chats: true } };

describe('once', () => {
  // Four frames for four deliveries: an ack when it is new, another while it runs, the result when
  // it ends, and the same result again from the journal. Once the hub has acknowledged the result,
  // the last delivery gets no answer.
  test('a command delivered again is acknowledged, then answered from the journal, then ignored', async () => {
    const rig = setup();
    const command = await rig.deliver();
    await rig.deliverAgain(command);
    await rig.finish(0);
    await rig.deliverAgain(command);
    rig.dispatcher.handleResultAck(command.commandId, true);
    await rig.deliverAgain(command);
    expect(rig.told(command)).toEqual(['ack', 'ack', 'ok', 'ok']);
    expect(rig.runs).toHaveLength(1);
    // The activity list keeps a masked number, and the file on the disk must contain neither the
    // unmasked digits nor the text of the message.
    expect(rig.activity.list()).toMatchObject([{ status: 'succeeded', target: '+62 812-••••-234' }]);
    expect(readFileSync(join(folder, 'activity.json'), 'utf8')).not.toMatch(/private|0000-1234/);
  });

  test('after a crash the running command is interrupted, and the queued one runs when it comes again', async () => {
    const before = setup();
    // Both go to the same service, so the first runs and the second is still queued when the next
    // rig takes over the folder.
    const [running, queued] = [await before.deliver(), await before.deliver()];
    const rig = setup();
    // The newest entry comes first: the queued command still stands as received, and the one that
    // ran is already marked as failed.
    expect(rig.activity.list().map(({ status }) => status)).toEqual(['received', 'failed']);
    rig.dispatcher.resendUnacked();
    await rig.deliverAgain(running);
    await rig.deliverAgain(queued);
    // The running command is reported once by resendUnacked and once more on its new delivery. The
    // queued one is treated as fresh, because its record shows that its work had not begun.
    expect([rig.told(running), rig.told(queued)]).toEqual([['interrupted', 'interrupted'], ['ack']]);
    expect(rig.runs.map(({ request }) => request.commandId)).toEqual([queued.commandId]);
  });

  test('a quit answers what runs, and leaves what waits or comes late to the next run', async () => {
    const before = setup();
    const [typed, queued] = [await before.deliver(), await before.deliver()];
    const untouched = await before.deliver({ account: 'c' });
    // Typing is what separates the two running sends: this one may have left and ends as
    // interrupted, while the untouched one can be answered with not_sent.
    before.runs[0]!.request.onTyping!();
    before.dispatcher.shutdown();
    // Delivered after the shutdown began, it is acknowledged and recorded but not started.
    const late = await before.deliver({ account: 'b' });
    before.dispatcher.interruptRunning();
    expect(before.runs.map(({ signal }) => signal.aborted)).toEqual([true, true]);
    // The executor's answer comes after the interruption was told, and must not add a second
    // result.
    await before.finish(0);
    expect([typed, untouched].map(before.told)).toEqual([
      ['ack', 'interrupted'],
      ['ack', 'not_sent'],
    ]);
    expect([queued, late].map(before.told)).toEqual([['ack'], ['ack']]);
    expect(before.runs).toHaveLength(2);

    const rig = setup();
    for (const command of [typed, untouched, queued, late]) await rig.deliverAgain(command);
    // Those that were answered stay closed. The two that were only acknowledged run now, side by
    // side because they belong to different services.
    expect(rig.runs.map(({ request }) => request.commandId)).toEqual([queued.commandId, late.commandId]);
  });

  test('after an unpairing nothing is answered or started any more', async () => {
    const rig = setup();
    const commands = [await rig.deliver(), await rig.deliver()];
    rig.dispatcher.cancelAll();
    rig.dispatcher.clearJournal();
    await rig.finish(0);
    expect(commands.map(rig.told)).toEqual([['ack'], ['ack']]);
    // The run is aborted and the queued command does not take its place. The hub hears nothing,
    // yet the activity list still shows both as interrupted.
    expect([rig.runs.length, rig.runs[0]!.signal.aborted, rig.journal.all()]).toEqual([1, true, []]);
    expect(rig.activity.list().map(({ errorCode }) => errorCode)).toEqual(['interrupted', 'interrupted']);
  });

  test('results made offline follow the hello in order, fitted to the frames of that hub', async () => {
    const rig = setup();
    const commands = [await rig.deliver(), await rig.deliver({ account: 'b' })];
    rig.world.isOnline = false;
    // Each é takes two bytes in UTF-8, so this result is about 6,000 bytes and cannot fit the
    // limit of 4,096 that is set before the resend.
    await rig.finish(1, { ok: true, result: 'é'.repeat(3_000) });
    await rig.finish(0);
    expect(rig.dispatcher.resendUnacked()).toBe(0);
    Object.assign(rig.world, { isOnline: true, maxFrameBytes: 4_096 });
    rig.dispatcher.resendUnacked();
    // The first two frames are the acks. The results then follow the order of the commands,
    // although the second one finished first.
    expect(rig.frames.slice(2)).toMatchObject([
      { command_id: commands[0]!.commandId, ok: true },
      { command_id: commands[1]!.commandId, error: { message: expect.stringContaining('too large') } },
    ]);
  });
});

describe('a message that the assistant sends once more', () => {
  const message = (to: string, text = 'At eight?') => ({ payload: { to, text } });

  test('while it is under way is sent once, and both calls hear of it', async () => {
    const rig = setup();
    const first = await rig.deliver(message('+62 812-0000-1234'));
    // The number is written in its national form and the text has spaces around it. Both must be
    // recognised as the message that is already under way.
    const repeat = await rig.deliver(message('0812 0000 1234', ' At eight? '));
    // Another text makes another message, and so does the same text from the dashboard. With the
    // joined pair that makes three runs.
    const others = [message('+62 812-0000-1234', 'At nine?'), { ...message('+62 812-0000-1234'), ...web }];
    for (const other of others) await rig.deliver(other);
    for (let run = 0; run < 3; run++) await rig.finish(run);
    expect([rig.told(first), rig.told(repeat), rig.runs.length]).toEqual([['ack', 'ok'], ['ack', 'ok'], 3]);
    const result = (command: HubCommand) =>
      rig.frames.find((frame) => frame.command_id === command.commandId && frame.type === 'result')!['result'];
    // Both calls get the result of the one send, and the mark on the repeat tells its caller that
    // nothing more went out.
    expect([result(first), result(repeat)]).toEqual([{ status: 'sent' }, { status: 'sent', duplicate: true }]);
  });

  // With a run before it, the message waits in the queue when the repeat joins, and both are
  // journaled as running later. Without one, it is already running when the repeat arrives.
  test.each([
    ['before', 1],
    ['after', 0],
  ])('is not sent after a crash that came when it ran, asked for %s that', async (_when, runsBefore) => {
    const before = setup();
    if (runsBefore) await before.deliver();
    const first = await before.deliver(message('1'));
    const repeat = await before.deliver(message('1'));
    if (runsBefore) await before.finish(0);
    expect(before.runs).toHaveLength(runsBefore + 1);
    const rig = setup();
    for (const command of [first, repeat]) await rig.deliverAgain(command);
    // Both ids were recorded as running on the disk, so neither may be sent again, although the
    // executor had been called once for the two.
    expect([rig.told(first), rig.told(repeat), rig.runs]).toEqual([['interrupted'], ['interrupted'], []]);
  });
});

describe('a message whose sender left before its answer', () => {
  const message = { payload: { to: '1', text: 'At eight?' } };
  async function sendAndLeave(outcome?: ExecOutcome) {
    const rig = setup();
    const first = await rig.deliver(message);
    // A message that is not typed yet would be taken back when its sender leaves. Typing first
    // makes it go on to its result.
    rig.runs[0]!.request.onTyping?.();
    rig.dispatcher.handleAbandoned(first.commandId);
    await rig.finish(0, outcome);
    return rig;
  }

  async function leaveAsItIsAnswered() {
    const rig = setup();
    const first = await rig.deliver(message);
    await rig.finish(0);
    rig.dispatcher.handleAbandoned(first.commandId); // this and the answer have crossed
    return rig;
  }

  test.each([
    ['before', sendAndLeave],
    ['while', leaveAsItIsAnswered],
  ])('is sent once when they left %s it came and ask again, but the time after that anew', async (_when, begin) => {
    // The result that its sender did not wait for is handed to the next identical request, marked
    // as a duplicate. It is used up by that, so the third request is a message of its own and
    // starts a second run.
    const rig = await begin();
    const again = await rig.deliver(message);
    expect([rig.told(again), rig.frames.at(-1).result, rig.runs.length]).toEqual([
      ['ack', 'ok'],
      { status: 'sent', duplicate: true },
      1,
    ]);
    expect(rig.activity.list().map(({ status }) => status)).toEqual(['succeeded', 'succeeded']);
    await rig.deliver(message);
    expect(rig.runs).toHaveLength(2);
  });

  // The number counts the runs after the message was asked for twice. One means that the second
  // call was served by the first send, as after a time-out, where the message may be out. Two
  // means that it was sent anew.
  test.each<[string, number, ExecOutcome | undefined, (rig: TestDispatcher) => unknown]>([
    ['it may have left', 1, failed('timeout'), () => {}],
    ['it has not left', 2, failed('not_sent'), () => {}],
    ['ten minutes have passed', 2, undefined, (rig) => rig.timers.advanceAsync(600_000)],
    [
      'it is for somebody else',
      2,
      undefined,
      () => Object.assign(message, { payload: { to: '2', text: 'At eight?' } }),
    ],
  ])('when %s, it has gone to the page %i times', async (_when, runs, outcome, happen) => {
    const rig = await sendAndLeave(outcome);
    // Stands between the sender leaving and the second request. The row about somebody else
    // replaces the payload of the shared message here, so the request that follows has another
    // recipient.
    await happen(rig);
    await rig.deliver(message);
    expect(rig.runs).toHaveLength(runs);
  });
});

describe('a journal that fails', () => {
  test('nothing runs whose record cannot be written, as queued or as running', async () => {
    const rig = setup();
    await rig.deliver();
    // Its queued record is written while there is still room. When its turn comes, the record as
    // running fails, and so it ends after its ack.
    const waiting = await rig.deliver();
    rig.world.isDiskFull = true;
    // Here the very first record fails, so the command is refused without an ack, and again when
    // it is delivered once more.
    const fresh = await rig.deliver({ account: 'b' });
    await rig.finish(0);
    await rig.deliverAgain(fresh);
    expect([rig.told(waiting), rig.told(fresh), rig.runs.length]).toEqual([
      ['ack', 'not_sent'],
      ['not_sent', 'not_sent'],
      1,
    ]);
  });

  test('an unreadable one refuses everything', async () => {
    // A folder in the journal's place makes reading fail in a way that differs from a file that is
    // absent, which would count as a fresh start.
    mkdirSync(join(folder, 'journal.json'));
    const rig = setup();
    expect([rig.told(await rig.deliver()), rig.runs]).toEqual([['failed'], []]);
  });

  // Each function damages the text of a journal that names one running and one queued command.
  test.each<[string, (text: string) => string]>([
    ['torn', (text) => text.slice(0, -60)],
    ['of another version', (text) => text.replace('"v": 1', '"v": 2')],
    ['with an unknown state', (text) => text.replace('"queued"', '"later"')],
  ])('one that is %s never runs a command that it names', async (_name, damage) => {
    const before = setup();
    await before.deliver();
    const queued = await before.deliver();
    writeFileSync(before.journalPath, damage(readFileSync(before.journalPath, 'utf8')));
    const rig = setup();
    await rig.deliver(queued);
    // The queued command had not begun, but the damaged journal can no longer prove that, so it is
    // answered as interrupted instead of being run.
    expect([rig.told(queued), rig.runs]).toEqual([['interrupted'], []]);
    expect(readdirSync(folder)).toContain('journal.json');
  });
});

describe('checks', () => {
  type World = TestDispatcher['world'];
  // Changes the first service of the world, the one that goes by account "a" and that a plain
  // deliver() addresses.
  const changeA = (changes: object) => (world: World) => Object.assign(world.services[0]!, changes);
  const aiOff = (world: World) => Object.assign(world.ai, { enabled: false });
  const outdated = (world: World) => Object.assign(world, { isOutdated: true });
  const lockA = (world: World) => world.locked.add('a');
  const readOnly = { read: true, send: false };

  // Each row holds a name, changes to the default command, the expected frames and an optional
  // change of the world. Where the frames do not begin with an ack, the command was refused before
  // it was accepted. The emoji row has 2,049 characters to the eye but 4,098 UTF-16 units, so it
  // is over the limit like the row with 4,097 letters.
  test.each<[string, Partial<HubCommand>, string, ((world: World) => unknown)?]>([
    ['delivered before, unknown here', { deliveredAt: 'invalid' }, 'interrupted'],
    ['expired by the hub clock only', { expiresAtMs: Date.parse('2030-01-01T00:30:00Z') }, 'expired'],
    ['unknown origin', { origin: 'unknown' }, 'permission_denied'],
    ['invalid actor', { ...web, actor: { ok: false } }, 'permission_denied'],
    ['a member through the assistant', { actor: member }, 'permission_denied'],
    ['unknown type', { type: 'constructor' }, 'unsupported'],
    [
      "the dashboard's command from the assistant",
      { type: 'ai.set_paused', payload: { paused: false } },
      'permission_denied',
    ],
    ['a member without team access', { ...web, actor: member }, 'ack team_disabled'],
    ['assistant off', {}, 'ack paused', aiOff],
    ['assistant off, dashboard', web, 'ack', aiOff],
    [
      'web control off',
      web,
      'ack web_control_disabled',
      (world) => Object.assign(world.web, { webControlEnabled: () => false }),
    ],
    ['outdated', web, 'ack update_required', outdated],
    ['outdated, status', { ...web, type: 'app.status' }, 'ack ok', outdated],
    ['text too long', { payload: { to: '1', text: 'x'.repeat(4_097) } }, 'ack invalid_payload'],
    ['text of emoji too long', { payload: { to: '1', text: '😀'.repeat(2_049) } }, 'ack invalid_payload'],
    ['chat too long', { payload: { to: 'x'.repeat(257), text: 'x' } }, 'ack invalid_payload'],
    ['a field that nobody knows', { payload: { to: '1', text: 'x', more: 1 } }, 'ack invalid_payload'],
    ['a list as payload', { type: 'service.list', payload: [] }, 'ack invalid_payload'],
    ['another type of service', { service: 'telegram' }, 'ack service_not_found'],
    ['no account', { account: null }, 'ack service_not_found'],
    ['disabled', {}, 'ack service_not_found', changeA({ enabled: false })],
    ['an unread list of nobody', { ...unreadChats, account: 'whatsapp' }, 'ack service_not_found'],
    [
      'an unread list of a disabled service',
      { ...unreadChats, account: 'a' },
      'ack service_not_found',
      changeA({ enabled: false }),
    ],
    ['locked service', {}, 'ack permission_denied', lockA],
    ['locked service, its unread list', { ...unreadChats, account: 'a' }, 'ack permission_denied', lockA],
    ['locked service, dashboard', web, 'ack', lockA],
    ['no adapter', {}, 'ack unsupported', changeA({ type: 'slack' })],
    ['assistant may only read', {}, 'ack permission_denied', changeA({ ai: readOnly })],
    ['dashboard may only read', web, 'ack permission_denied', changeA({ web: readOnly })],
    [
      'reading is enough to reload',
      { ...web, type: 'service.reload' },
      'ack ok',
      changeA({ type: 'slack', web: readOnly }),
    ],
    ['no app lock', { ...web, type: 'app.lock' }, 'ack lock_not_configured'],
    ['an updater without an answer', { ...web, type: 'app.update', payload: {} }, 'ack failed'],
    ['update with more fields', { ...web, type: 'app.update', payload: { url: 'x' } }, 'ack invalid_payload'],
  ])('%s', async (_name, command, told, prepare) => {
    const rig = setup();
    // The world changes after the dispatcher was built, so the checks have to read settings when a
    // command comes and not keep a copy.
    prepare?.(rig.world);
    expect(rig.told(await rig.deliver(command)).join(' ')).toBe(told);
    // An ack alone means that the command passed its checks and now runs. Any other expectation
    // must not have reached the executor.
    expect(rig.runs).toHaveLength(told === 'ack' ? 1 : 0);
  });

  test('the dashboard reads at most 30 messages', async () => {
    const rig = setup();
    await rig.deliver(read({ limit: 100 }));
    // Different accounts let all three start without waiting for each other. The assistant keeps
    // its 100, the dashboard is cut to 30, and a missing limit becomes 20.
    await rig.deliver({ ...read({ limit: 100 }), ...web, account: 'b' });
    await rig.deliver({ ...read(), account: 'c' });
    expect(rig.runs.map(({ request }) => request.payload)).toMatchObject([
      { limit: 100 },
      { limit: 30 },
      { limit: 20 },
    ]);
  });

  test('an unread list loses locked services, and the chats of those that may not be read', async () => {
    const rig = setup();
    lockA(rig.world);
    Object.assign(rig.world.services[1]!, { ai: { read: false, send: false } });
    await rig.deliver(unreadChats);
    const chats = [{ chat: 'Sari', unread: 2 }];
    await rig.finish(0, {
      ok: true,
      result: { total: 6, services: ['a', 'b', 'c'].map((account) => ({ account, unread: 2, chats })) },
    });
    // Service "a" is locked and vanishes together with its 2 unread, so the total falls from 6 to
    // 4. Service "b" may not be read and keeps its count without the chats, and "c" passes whole.
    expect(rig.frames[1].result).toEqual({
      total: 4,
      services: [
        { account: 'b', unread: 2 },
        { account: 'c', unread: 2, chats },
      ],
    });
    expect(rig.activity.list()[0]!.summary).toMatch(/chat list not shared/);
  });
});

describe('time', () => {
  test('three run at once, one in each service, and nobody overtakes in a service', async () => {
    const rig = setup();
    rig.world.services.length = 2;
    const started = () => rig.runs.map(({ request }) => request.account);
    await rig.deliver();
    await rig.deliver(unreadChats);
    await rig.deliver({ account: 'b' });
    // The list with chats waits for the page of "a", and the command for "b" may not slip past it
    // although "b" is idle.
    expect(started()).toEqual(['a']);
    // Without the chats these lists need no page, so they can start next to "a". Two of the three
    // do, which makes three at once, and the last has to wait.
    for (let more = 0; more < 3; more++) await rig.deliver({ ...unreadChats, payload: {} });
    expect(started()).toEqual(['a', null, null]);
  });

  test('a command expires in the queue; an executor that hangs frees its service after the grace', async () => {
    const rig = setup();
    const [hanging, short] = [await rig.deliver(), await rig.deliver({}, 10_000)];
    await rig.deliver();
    // One millisecond before the end of the grace the run is already aborted, but its caller has
    // not been told. The command with the short life has expired in the queue meanwhile.
    await rig.timers.advanceAsync(94_999);
    expect([rig.told(hanging), rig.told(short), rig.runs[0]!.signal.aborted]).toEqual([
      ['ack'],
      ['ack', 'expired'],
      true,
    ]);
    await rig.timers.advanceAsync(1);
    // At 95,000 ms the dispatcher stops waiting for the executor, answers for it and lets the
    // third command into the service.
    expect([rig.told(hanging), rig.runs.length]).toEqual([['ack', 'timeout'], 2]);
  });

  test('within the grace a success counts, and a failure is a time-out', async () => {
    const rig = setup();
    const commands = [await rig.deliver(), await rig.deliver({ account: 'b' })];
    // After the deadline and before the grace ends at 95 seconds. A message that did go out is
    // reported as such, while the executor's own error gives way to the time-out.
    await rig.timers.advanceAsync(91_000);
    await rig.finish(0);
    await rig.finish(1, failed('chat_not_found'));
    expect(commands.map(rig.told)).toEqual([
      ['ack', 'ok'],
      ['ack', 'timeout'],
    ]);
  });
});

describe('the send guard', () => {
  function guarded() {
    // Collects how tickets end, in order, so a test also notices a ticket that is settled twice.
    const settled: string[] = [];
    const exec = { mayGoOn: () => null } as unknown as SendGuardExec;
    const ticket: SendGuardTicket = {
      kind: 'ticket',
      instanceId: 'a',
      exec,
      commit: () => settled.push('commit'),
      release: () => settled.push('release'),
    };
    // Holds the resolver of the latest question to the guard. When several commands have asked,
    // answer() reaches the one that asked last.
    let give: (answer: SendGuardTicket | SendGuardRejection | Promise<never>) => void;
    const asked: GuardCommand[] = [];
    const left: string[] = [];
    /** They wait for the user's click, or have had it. */
    const withUser = new Set<string>();
    const preflight = (command: GuardCommand) =>
      new Promise<SendGuardTicket | SendGuardRejection>((resolve) => {
        asked.push(command);
        give = resolve;
      });
    const rig = createTestDispatcher(folder, {
      sendGuard: () => ({
        preflight,
        // True for any command that has reached the guard, which is how a repeat gets told that
        // approval is pending.
        awaitsUser: (commandId) => asked.some(({ command_id }) => command_id === commandId),
        noteAbandoned(commandId) {
          left.push(commandId);
          return withUser.has(commandId);
        },
        readsAllowed: (id) => id === 'b',
        observeIncoming() {},
      }),
    });
    async function answer(given: Parameters<typeof give>[0] = ticket) {
      // Advancing by nothing lets the promises that hang on the guard's answer run before the test
      // looks at the result.
      give(given);
      await rig.timers.advanceAsync(0);
    }
    return { ...rig, asked, left, withUser, settled, exec, answer };
  }

  // Every event happens while the guard is still thinking, and the ticket arrives afterwards.
  // Whichever check stops the message, the ticket must be released exactly once and no run may
  // start.
  test.each<[string, string, (rig: ReturnType<typeof guarded>) => unknown]>([
    ['the assistant is switched off', 'ack paused', (rig) => Object.assign(rig.world.ai, { enabled: false })],
    ['the service is locked', 'ack permission_denied', (rig) => rig.world.locked.add('a')],
    ['the disk fills', 'ack not_sent', (rig) => Object.assign(rig.world, { isDiskFull: true })],
    ['the settings break', 'ack failed', (rig) => Object.assign(rig.world, { ai: null })],
    ['the command expires', 'ack expired', (rig) => rig.timers.advanceAsync(300_000)],
    ['a quit begins', 'ack not_sent', (rig) => rig.dispatcher.shutdown()],
    ['the computer is unpaired', 'ack', (rig) => rig.dispatcher.cancelAll()],
  ])('nothing is sent and the ticket is released when %s while it waits', async (_name, told, happen) => {
    const rig = guarded();
    const command = await rig.deliver();
    await happen(rig);
    await rig.answer();
    expect([rig.told(command).join(' '), rig.settled, rig.runs]).toEqual([told, ['release'], []]);
  });

  test('while the user decides the page is free for others, and the same message is not asked for again', async () => {
    const rig = guarded();
    const payload = { to: '1', text: 'At eight?' };
    const services = ['b', 'b', 'b', 'b'];
    // Sends for "a" and "b" pile up before the one for "c", so the test also shows that waiting
    // for the guard does not use up the places of the work in the pages.
    for (const account of ['a', ...services]) await rig.deliver({ account });
    const first = await rig.deliver({ account: 'c', payload });
    const again = await rig.deliver({ account: 'c', payload });
    const reading = await rig.deliver({ ...read(), ...web, account: 'b' });
    expect([rig.told(first), rig.told(again), rig.told(reading)]).toEqual([['ack'], ['approval_pending'], ['ack']]);
    // The reading is for "b", where sends are waiting for their approval, and it runs nonetheless.
    expect(rig.runs.map(({ request }) => request.commandId)).toEqual([reading.commandId]);
    await rig.answer(); // for "c", which was asked last
    // Run 0 is the reading, so the approved message for "c" is run 1.
    await rig.finish(1);
    expect(rig.told(first)).toEqual(['ack', 'ok']);
  });

  test('a message that is taken back before anything of it is typed ends unsent', async () => {
    const rig = guarded();
    const [pausing, waiting, toldAgain] = [await rig.deliver(), await rig.deliver(), await rig.deliver()];
    rig.dispatcher.handleAbandoned(waiting.commandId);
    // A new delivery can carry the news as well, and has the same effect as handleAbandoned.
    await rig.deliverAgain({ ...toldAgain, isAbandoned: true });
    const leftBefore = await rig.deliver({ isAbandoned: true });
    rig.dispatcher.handleAbandoned(pausing.commandId);
    // The ticket comes for a message that has already been answered, so it is given back without a
    // run.
    await rig.answer();
    expect([pausing, waiting, toldAgain].map((one) => rig.told(one).at(-1))).toEqual(Array(3).fill('taken_back'));
    expect([rig.told(leftBefore), rig.runs, rig.settled]).toEqual([['taken_back'], [], ['release']]);

    // In the page but without a call of onTyping, so it can still be taken back. The run is
    // aborted and the caller hears of it before the executor ends.
    const inPage = await rig.deliver();
    await rig.answer();
    rig.dispatcher.handleAbandoned(inPage.commandId);
    expect([rig.told(inPage), rig.runs[0]!.signal.aborted]).toEqual([['ack', 'taken_back'], true]);
  });

  test('a message goes on without its caller once it is typed, when the user decides on it, and from the dashboard', async () => {
    const rig = guarded();
    const typed = await rig.deliver();
    await rig.answer();
    rig.runs[0]!.request.onTyping?.();
    rig.dispatcher.handleAbandoned(typed.commandId);
    await rig.finish(0);
    const decided = await rig.deliver();
    // From here the guard replies that the user is deciding, and that keeps the message alive
    // although its caller has left.
    rig.withUser.add(decided.commandId);
    rig.dispatcher.handleAbandoned(decided.commandId);
    await rig.answer();
    await rig.finish(1);
    // From the dashboard the mark of abandonment has no effect, even on the first delivery.
    const fromWeb = await rig.deliver({ ...web, isAbandoned: true });
    await rig.answer();
    await rig.finish(2);
    expect([typed, decided, fromWeb].map(rig.told)).toEqual(Array(3).fill(['ack', 'ok']));
  });

  test('a command whose sender has lost the right to it stops, waiting or at work', async () => {
    const rig = guarded();
    const [typed, withUser] = [await rig.deliver(), await rig.deliver()];
    // Being with the user saves a message whose caller left, but not one whose sender lost the
    // right to send.
    rig.withUser.add(withUser.commandId);
    await rig.answer();
    const { request, signal } = rig.runs[0]!;
    request.onTyping?.();
    expect(request.refusal?.()).toBeNull();
    // The typed message is not aborted. It learns of the loss through refusal(), and its answer
    // waits until the page has finished.
    for (const { commandId } of [typed, withUser]) rig.dispatcher.handleRevoked(commandId);
    // What is typed must be taken out again, and the page knows best whether it has left.
    expect([request.refusal?.()?.code, signal.aborted, rig.told(typed)]).toEqual(['permission_denied', false, ['ack']]);
    expect(rig.told(withUser)).toEqual(['ack', 'permission_denied']);
    await rig.finish(0);
    await rig.answer();
    expect(rig.runs).toHaveLength(1);

    const inPage = await rig.deliver();
    await rig.answer();
    // Nothing is typed in this one, so it can be aborted and answered at once.
    rig.dispatcher.handleRevoked(inPage.commandId);
    expect([rig.told(inPage), rig.runs[1]!.signal.aborted]).toEqual([['ack', 'permission_denied'], true]);
  });

  test('hears so only when all who asked for the same message have left', async () => {
    const rig = guarded();
    // Keeps the service busy, so the repeat joins a message that is still queued and has not been
    // put to the guard.
    await rig.deliver();
    const same = { payload: { to: '1', text: 'At eight?' } };
    const [first, repeat] = [await rig.deliver(same), await rig.deliver(same)];
    rig.dispatcher.handleAbandoned(first.commandId);
    await rig.answer();
    await rig.finish(0);
    // One of the two callers still waits for the message, so the guard is not told that it was
    // abandoned.
    expect(rig.left).toEqual([]);
    rig.dispatcher.handleAbandoned(repeat.commandId);
    // The guard knows the joined message by the id of its first command, also when the repeat is
    // the last to leave.
    expect(rig.left).toEqual([first.commandId]);
  });

  // After chat_not_found nothing can have gone out, so the ticket is given back. The other results
  // leave that open, an unknown code included, and are counted as sent.
  test.each([
    ['chat_not_found', 'release'],
    ['timeout', 'commit'],
    ['failed', 'commit'],
    ['not a code', 'commit'],
  ])('a ticket left open after "%s" ends with %s', async (code, end) => {
    const rig = guarded();
    await rig.deliver();
    await rig.answer();
    expect(rig.runs[0]!.request).toMatchObject({ sendGuard: { exec: rig.exec } });
    await rig.finish(0, failed(code));
    expect(rig.settled).toEqual([end]);
  });

  test('while it runs, a message may go on only as long as the guard and the permissions agree', async () => {
    const rig = guarded();
    await rig.deliver();
    await rig.answer();
    // Called on its own several times during one run, and it has to look at the current state each
    // time.
    const { refusal } = rig.runs[0]!.request;
    expect(refusal?.()).toBeNull();
    rig.exec.mayGoOn = () => ({ kind: 'rejected', code: 'send_paused', check: 'pause', message: '', retryAt: null });
    expect(refusal?.()).toMatchObject({ code: 'send_paused' });
    rig.world.ai.enabled = false;
    // The guard still refuses with send_paused at this point, so the answer shows that the
    // permissions are asked first.
    expect(refusal?.()).toMatchObject({ code: 'paused' });
  });

  test('a limit that only the page shows tells when to try again', async () => {
    const rig = guarded();
    await rig.deliver();
    await rig.answer();
    const retryAt = Date.parse('2030-01-01T00:00:00.000Z');
    // The time goes in as milliseconds and reaches the hub as an ISO string under retry_at.
    await rig.finish(0, { ok: false, code: 'rate_limited', message: 'Later', retryAt });
    expect(rig.frames.at(-1).error).toMatchObject({ code: 'rate_limited', retry_at: '2030-01-01T00:00:00.000Z' });
  });

  test('what the executor has settled stays so', async () => {
    const rig = guarded();
    await rig.deliver();
    await rig.answer();
    (rig.runs[0]!.request as SendRequest).sendGuard.release();
    // Left open, this outcome would commit the ticket, as the table above shows. The executor's
    // release came first and must remain the only entry.
    await rig.finish(0, failed('failed'));
    expect(rig.settled).toEqual(['release']);
  });

  test('an unread list tells of switched-off reads also where no service may be read', async () => {
    const rig = guarded();
    // Leaves service "a" alone, and this guard allows reads for "b" only. The chats are still
    // asked for, so that the page can report why they were skipped.
    rig.world.services.length = 1;
    await rig.deliver(unreadChats);
    expect(rig.runs[0]!.request.payload).toMatchObject({ include_chats: true });
    const services = [{ account: 'a', unread: 2, chats_skipped: 'reads_disabled' }];
    await rig.finish(0, { ok: true, result: { total: 2, services } });
    expect(rig.frames[1].result).toEqual({ total: 2, services });
  });

  test('its refusal, its failure and its stop of reads let nothing through', async () => {
    const rig = guarded();
    const refused = await rig.deliver();
    await rig.answer({
      kind: 'rejected',
      code: 'consent_required',
      check: 'consent',
      message: 'Not\nyet',
      retryAt: null,
    });
    const broken = await rig.deliver();
    // Resolving with a rejected promise makes preflight itself fail, as if the guard could not do
    // its work. The command then counts as not sent.
    await rig.answer(Promise.reject(new Error('ledger')));
    const stopped = await rig.deliver(read());
    expect([refused, broken, stopped].map((one) => rig.told(one)[1])).toEqual([
      'consent_required',
      'not_sent',
      'automation_disabled',
    ]);
    // The line break in the guard's message has become a space on the way to the hub.
    expect([rig.frames[1].error.message, rig.runs]).toEqual(['Not yet', []]);
  });
});
