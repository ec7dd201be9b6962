import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import type { AppState } from '../../state/store/app-state';
import { resolveTopBarFacts } from './top-bar-facts';

const service = { id: 'a', enabled: true, muted: false } as ServiceInstance;
const page = {
  status: 'ready',
  canGoBack: true,
  canGoForward: true,
  offHost: 'secret.example',
  heldBack: 'https://next.secret.example/',
  popupHost: 'sign-in.secret.example',
  title: 'Secret',
};

function factsOf(state: Partial<ServiceRuntimeState> | null, changes: Partial<ServiceInstance> = {}, isLocked = false) {
  const app = {
    states: state ? { a: { ...page, ...state } } : {},
    lock: { lockedServices: isLocked ? ['a'] : [] },
  } as unknown as AppState;
  return resolveTopBarFacts(app, { ...service, ...changes });
}

const possible = (facts: ReturnType<typeof factsOf>) =>
  (['canGoBack', 'canReload', 'canGoHome'] as const).filter((name) => facts[name]).join(' ');

test('the bar offers what the service can do in its state', () => {
  const transfer = { key: 'k', direction: 'outgoing', mode: 'move' } as const;
  const cases: Array<[name: string, facts: ReturnType<typeof factsOf>, status: string | null, possible: string]> = [
    ['ready', factsOf({}), null, 'canGoBack canReload canGoHome'],
    ['nothing known yet', factsOf(null), null, 'canReload canGoHome'],
    ['asleep', factsOf({ status: 'hibernated' }), 'hibernated', 'canReload'],
    ['disabled', factsOf({}, { enabled: false }), 'disabled', ''],
    ['on its way elsewhere', factsOf({ transfer }), 'transfer', ''],
    ['locked', factsOf({}, {}, true), 'service-locked', ''],
    ['locked and disabled', factsOf({}, { enabled: false }, true), 'disabled', ''],
  ];
  for (const [name, facts, status, offered] of cases) {
    assert.deepEqual([facts.status, possible(facts)], [status, offered], name);
  }
});

test('nothing of the page of a locked service reaches the bar', () => {
  const { offHost, heldBackHost, popupHost } = factsOf({});
  const hosts = ['secret.example', 'next.secret.example', 'sign-in.secret.example'];
  assert.deepEqual([offHost, heldBackHost, popupHost], hosts);
  assert.ok(!/secret/i.test(JSON.stringify(factsOf({}, {}, true))));
});
