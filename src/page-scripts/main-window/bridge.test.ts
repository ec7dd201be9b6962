import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createUiBridge } from './bridge';

function setup() {
  const sent: unknown[] = [];
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>();
  const bridge = createUiBridge({
    async request(name, args) {
      sent.push([name, ...args]);
      return 'answer';
    },
    send: (name, args) => void sent.push([name, ...args]),
    onMessage(name, listener) {
      const set = listeners.get(name) ?? new Set();
      listeners.set(name, set.add(listener));
      return () => set.delete(listener);
    },
  });
  const push = (name: string, ...values: unknown[]) => {
    for (const listener of listeners.get(name) ?? []) listener(...values);
  };
  return { bridge, sent, push };
}

test('carries requests, notices and events under their wire names', async () => {
  const { bridge, sent, push } = setup();
  assert.equal(await bridge.invoke('services:activate', 'wa-1', { transition: true }), 'answer');
  bridge.send('view:bounds', { x: 0, y: 0, width: 9, height: 9 });
  assert.deepEqual(sent, [
    ['hv:services:activate', 'wa-1', { transition: true }],
    ['hv:view:bounds', { x: 0, y: 0, width: 9, height: 9 }],
  ]);

  const heard: unknown[][] = [];
  bridge.on('toast', (...values) => heard.push(values));
  push('hv:toast', 'first', 'dropped');
  assert.deepEqual(heard, [['first']]);
});

test('refuses every name that is not on the list of its kind, before anything is sent', async () => {
  const { bridge, sent } = setup();
  // A page that lost its types can ask for anything.
  const loose = bridge as unknown as Record<'invoke' | 'send' | 'on', (name: unknown, ...rest: unknown[]) => unknown>;
  const refused = /^Error: saluran tidak dikenal: /;

  for (const name of ['hv:settings:get', 'toast', 'view:bounds', 'constructor', 5, undefined]) {
    const answer = loose.invoke(name); // must not throw at the call
    await assert.rejects(answer as Promise<unknown>, refused);
  }
  assert.throws(() => loose.send('view:setOverlay', true), refused);
  assert.throws(() => loose.on('settings:get', () => {}), refused);
  assert.deepEqual(sent, []);
});

test('a listener that subscribed twice hears twice, and each subscription ends alone', () => {
  const { bridge, push } = setup();
  let count = 0;
  const listener = () => count++;
  const endFirst = bridge.on('toast', listener);
  bridge.on('toast', listener);
  push('hv:toast', null);
  assert.equal(count, 2);
  endFirst();
  endFirst();
  push('hv:toast', null);
  assert.equal(count, 3);
});
