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
    report: assert.ifError,
  });
  const target = {
    on: (event: string, listener: (facts: never) => void) => listeners.set(event, listener as never),
    send: () => Promise.reject(new Error('Not attached to an active page')),
  };
  messages.follow(target as unknown as ProtocolTarget, 'core');
  const tell = (event: string, facts: object) => listeners.get(event)?.(facts);
  tell('Runtime.executionContextCreated', { context: { id: 1, auxData: { frameId: 'main' } } });
  return {
    messages,
    answers,
    open: (message: string) => tell('Page.javascriptDialogOpening', { message, type: 'prompt' }),
    ask: (id: number) =>
      tell('Runtime.bindingCalled', {
        name: 'core',
        payload: JSON.stringify(['question', 'name', [], id]),
        executionContextId: 1,
      }),
  };
}

test('a page that stands still while the browser turns to the next one gets its answer all the same', async () => {
  const { messages, answers, open, ask } = setup();
  messages.handleQuestion('name', () => 'core');
  ask(1);
  open('secret1');
  open('secret2'); // what it asks is never heard
  await vi.advanceTimersByTimeAsync(2_000);
  assert.deepEqual(answers, [
    ['secret1', true, '"core"'],
    ['secret2', true, 'null'],
  ]);
});

test('an answer may take its time', async () => {
  const { messages, answers, open, ask } = setup();
  messages.handleQuestion('name', () => new Promise((resolve) => setTimeout(resolve, 60_000, 'core')));
  ask(1);
  open('secret1');
  await vi.advanceTimersByTimeAsync(60_000);
  assert.deepEqual(answers, [['secret1', true, '"core"']]);
});
