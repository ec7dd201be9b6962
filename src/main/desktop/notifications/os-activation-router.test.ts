import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import { createOsActivationRouter, parseActivation } from './os-activation-router';

const readings: Array<[details: unknown, read: [type: string, tag: string, index: number | null] | null]> = [
  [{ arguments: 'tag=hv-chat-1' }, ['click', 'hv-chat-1', null]],
  [{ arguments: 'tag=x&type=action&action=2' }, ['action', 'x', 2]],
  [{ arguments: 'tag=x&action=2', type: 'action', actionIndex: 0 }, ['action', 'x', 0]],
  [{ arguments: 'tag=x', type: 'ACTION', actionIndex: 0 }, ['click', 'x', null]],
  [{ arguments: 'tag=x', type: 'action', actionIndex: 16 }, ['action', 'x', null]],
  [{ arguments: 'tag=x', type: 'action' }, ['action', 'x', null]],
  [{ arguments: 'tag=.x' }, null],
  [{ arguments: 'tag=x+y' }, null],
  [{ arguments: 'type=click' }, null],
  ['tag=x', null],
];
for (const [details, read] of readings) {
  test(`reads ${JSON.stringify(details)}`, () => {
    const activation = parseActivation(details);
    assert.deepEqual(activation && [activation.type, activation.tag, activation.actionIndex], read);
  });
}

function setup() {
  const timers = createManualTimers();
  const done: string[] = [];
  const activations = createOsActivationRouter({
    log: nullLogger,
    timers,
    showWindow: () => void done.push('window'),
  });
  const click = (tag: string) => activations.dispatch({ arguments: `tag=${tag}` });
  const register = (prefix: string) => activations.register(prefix, ({ tag }) => void done.push(`${prefix} ${tag}`));
  return { activations, timers, done, click, register };
}

test('the longest prefix gets the click; a failed handler leaves the window', () => {
  const { activations, done, click, register } = setup();
  register('hv-');
  const stop = register('hv-chat-');
  click('hv-chat-1');
  assert.throws(() => register('hv-chat-'));
  stop();
  activations.register('hv-chat-', () => {
    throw new Error('broken');
  });
  click('hv-chat-2');
  assert.deepEqual(done, ['hv-chat- hv-chat-1', 'window']);
});

test('clicks wait a minute for their feature, the last eight of them', () => {
  const { timers, done, click, register } = setup();
  click('hv-old');
  timers.advance(60_001);
  for (let number = 0; number < 9; number++) click(`hv-${number}`);
  click('');
  done.length = 0;
  register('hv-');
  assert.deepEqual(
    done,
    [1, 2, 3, 4, 5, 6, 7, 8].map((number) => `hv- hv-${number}`),
  );
});
