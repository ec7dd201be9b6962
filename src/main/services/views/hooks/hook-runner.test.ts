/*
 * Runs the hook runner against hooks made up in each test and a clock moved by hand, so that the
 * 30 seconds of a step and the minute of the quiet log pass at once. Most tests record the calls
 * in an array, because the order and number of steps is what the runner promises. The others look
 * at how a failure ends: as a rejection with a certain kind and stage, as a skipped step, or as a
 * line in the log.
 */
import { expect, test } from 'vitest';
import type { ServiceInstance } from '../../../../shared/services/service';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../../base/logging/logger';
import type { FeatureHook, PageHookContext } from './feature-hook';
import { createHookRunner, partitionOf } from './hook-runner';

const service = { id: 'chat-00000a' } as ServiceInstance;
/**
 * The cast leaves out the session, the page and the rest. That works while the runner reads
 * nothing but `partition` and hands the object on; a hook here that used another field would find
 * it undefined.
 */
const context = { instance: service, partition: partitionOf(service.id) } as PageHookContext;

function setup(...hooks: FeatureHook[]) {
  const timers = createManualTimers();
  const lines: string[] = [];
  // Fatal and skipped steps are both logged as warnings, so this one method catches them all.
  const log = { ...nullLogger, warn: (message: string) => lines.push(message) };
  const runner = createHookRunner({ log, hooks: () => hooks, timers });
  return { runner, timers, lines };
}

test('sets a session up once, also for two that ask at the same time', async () => {
  const calls: string[] = [];
  const { runner } = setup(
    { name: 'network', onSession: async () => calls.push('network') },
    { name: 'calls' },
    { name: 'appearance', onSession: () => calls.push('appearance') },
  );
  // The second call finds the state "pending" and gets the promise of the first. The call after
  // them finds "ok" and resolves without touching a hook.
  await Promise.all([runner.ensureSession(context), runner.ensureSession(context)]);
  await runner.ensureSession(context);
  expect(calls).toEqual(['network', 'appearance']);
});

test('after a failure every session step runs again, from the first hook', async () => {
  const calls: string[] = [];
  let isBroken = true;
  const { runner } = setup(
    { name: 'network', onSession: () => calls.push('network') },
    {
      name: 'privacy',
      onSession() {
        if (isBroken) throw new Error('no');
      },
    },
  );
  const failure = { failureCode: 'HOOK_SETUP_FAILED', kind: 'generic', stage: 'session', hook: 'privacy' };
  await expect(runner.ensureSession(context)).rejects.toMatchObject(failure);
  isBroken = false;
  await runner.ensureSession(context);
  // The network step had succeeded the first time and still runs twice: the runner remembers the
  // state of the whole session, not how far it came.
  expect(calls).toEqual(['network', 'network']);
});

const withCode = (fields: object) => Object.assign(new Error('no route'), fields);
/**
 * The last column is what the rejection must match, or null where the step is skipped. "Auth1" has
 * a capital and a digit, which the pattern for network codes refuses, so the code becomes null
 * while the kind stays "proxy".
 */
const failures: Array<[string, string, Error, object | null]> = [
  ['the network hook', 'network', withCode({ networkCode: 'auth' }), { kind: 'proxy', networkCode: 'auth' }],
  ['an unusable network code', 'network', withCode({ networkCode: 'Auth1' }), { kind: 'proxy', networkCode: null }],
  ['another hook without a route', 'privacy', withCode({ code: 'NETWORK_SETUP_FAILED' }), { kind: 'proxy' }],
  ['another hook', 'appearance', new Error('no style'), null],
];
for (const [name, hook, error, expected] of failures) {
  test(`a failing view step of ${name} ${expected ? 'stops the view' : 'is skipped'}`, async () => {
    const { runner } = setup({
      name: hook,
      onView() {
        throw error;
      },
    });
    const opened = runner.view(context);
    if (expected) await expect(opened).rejects.toMatchObject(expected);
    else await opened;
  });
}

test('a step that never ends costs its time limit and no more', async () => {
  const never = () => new Promise(() => {});
  const { runner, timers } = setup({ name: 'appearance', onSession: never, onView: never });
  const opened = runner.view(context);
  await timers.advanceAsync(30_000);
  await opened;
  // The expectation is attached before the clock moves. Otherwise the rejection would come while
  // nobody handles it.
  const isSetUp = expect(runner.ensureSession(context)).rejects.toMatchObject({ kind: 'generic' });
  await timers.advanceAsync(30_000);
  await isSetUp;
  expect(timers.pending()).toBe(0);
});

test('only an answer of exactly true asks for a reload, and a lost route fails the session', async () => {
  // 1 is truthy but not true, so it must not cause a reload. This first change also comes before
  // any setup, which is why the hook is given undefined instead of the context.
  let answer: unknown = 1;
  const seen: unknown[] = [];
  const { runner } = setup({
    name: 'network',
    onInstanceChanged(_previous, _next, given) {
      seen.push(given);
      if (answer instanceof Error) throw answer;
      return answer;
    },
  });
  const change = () => runner.instanceChanged(service, service, () => context);
  expect(await change()).toEqual({ reload: false, failure: null });
  await runner.ensureSession(context);
  answer = true;
  expect((await change()).reload).toBe(true);
  // A plain error without a code is enough here, since every failure of the hook named "network"
  // counts as a lost route.
  answer = new Error('tunnel closed');
  expect((await change()).failure).toMatchObject({ stage: 'change', kind: 'proxy' });
  expect(runner.sessionState(context.partition)).toBe('failed');
  expect(seen).toEqual([undefined, context, context]);
});

test('a service that exists again under a removed id waits for the removal and is set up from the start', async () => {
  const calls: string[] = [];
  let finishRemoval = () => {};
  const { runner } = setup({
    name: 'network',
    onSession: () => calls.push('route'),
    onInstanceRemoved: () =>
      new Promise<void>((resolve) => {
        finishRemoval = () => {
          calls.push('removed');
          resolve();
        };
      }),
  });
  await runner.ensureSession(context);
  const removal = runner.instanceRemoved(service.id);
  const again = runner.ensureSession(context);
  // Gives a setup that does not wait its chance to run. It would then push "route" before
  // "removed", and the order below would show it.
  await Promise.resolve();
  finishRemoval();
  await Promise.all([removal, again]);
  expect(calls).toEqual(['route', 'removed', 'route']);
});

test('logs the same skipped step once a minute', () => {
  const { runner, timers, lines } = setup({
    name: 'appearance',
    onDomReady() {
      throw new Error('no');
    },
  });
  runner.domReady(context);
  runner.domReady(context);
  // The second call falls into the quiet minute of the first; the third comes after it, so three
  // failures leave two lines.
  timers.advance(60_000);
  runner.domReady(context);
  expect(lines).toHaveLength(2);
});
