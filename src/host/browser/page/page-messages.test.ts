import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { Page } from '../../api';
import type { ProtocolTarget } from '../protocol/protocol';
import type { PageFrames } from './page-frames';
import { createPageMessages } from './page-messages';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A page whose control connection already leads to the page that comes next. */
function setup() {
  const answers: unknown[] = [];
  const errors: unknown[] = [];
  const listeners = new Map<string, (facts: unknown) => void>();
  const messages = createPageMessages({
    page: () => ({}) as Page,
    frames: { find: () => null } as unknown as PageFrames,
    queue: { push: (job: () => unknown) => void job() } as never,
    world: 'host',
    receiver: 'take',
    secret: 'secret',
    limits: { charactersEach: 1_000, messagesASecond: 10 },
    onSeen() {},
    onFirstScriptFailed() {},
    answerAtElement: (...answer) => answers.push(answer),
    report: (error) => errors.push(error),
  });
  const target = {
    on: (event: string, listener: (facts: never) => void) => listeners.set(event, listener as never),
    send: () => Promise.reject(new Error('Not attached to an active page')),
  };
  messages.follow(target as unknown as ProtocolTarget, 'core');
  const tell = (event: string, facts: object) => listeners.get(event)?.(facts);
  tell('Runtime.executionContextCreated', { context: { id: 1, auxData: { frameId: 'main' } } });
  const say = (words: unknown[]) =>
    tell('Runtime.bindingCalled', { name: 'core', payload: JSON.stringify(words), executionContextId: 1 });
  return {
    messages,
    answers,
    errors,
    send: () => say(['send', 'name', []]),
    open: (message: string) => tell('Page.javascriptDialogOpening', { message, type: 'prompt' }),
    ask: (id: number) => say(['question', 'name', [], id]),
  };
}

test('a page that stands still while the browser turns to the next one gets its answer all the same', async () => {
  const { messages, answers, errors, open, ask } = setup();
  messages.handleQuestion('name', () => 'core');
  ask(1);
  open('secret1');
  open('secret2'); // what it asks is never heard
  await vi.advanceTimersByTimeAsync(2_000);
  assert.deepEqual(answers, [
    ['secret1', true, '"core"'],
    ['secret2', true, 'null'],
  ]);
  assert.deepEqual(errors, []);
});

test('the core hears all that was said while it stood still, but no flood', async () => {
  const { messages, errors, send } = setup();
  let heard = 0;
  messages.onMessage('name', () => void heard++);
  const sendMany = (count: number) => {
    for (let sent = 0; sent < count; sent++) send();
  };
  await vi.advanceTimersByTimeAsync(20_000); // ten messages a second are allowed
  sendMany(150);
  assert.deepEqual([heard, errors.length], [150, 0]);
  sendMany(1_000);
  assert.equal(errors.length, 1);
  assert.ok(heard <= 210);
  await vi.advanceTimersByTimeAsync(1_000);
  heard = 0;
  sendMany(1_000);
  assert.equal(heard, 10);
});

test('an answer may take its time', async () => {
  const { messages, answers, errors, open, ask } = setup();
  messages.handleQuestion('name', () => new Promise((resolve) => setTimeout(resolve, 60_000, 'core')));
  ask(1);
  open('secret1');
  await vi.advanceTimersByTimeAsync(60_000);
  assert.deepEqual(answers, [['secret1', true, '"core"']]);
  assert.deepEqual(errors, []);
});
