/*
 * Checks in one pass which services are reported and as what, with ids that say what each case
 * stands for.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { servicesNeedingAttention } from './attention';

test('what fails or waits for a sign-in needs attention, unless it rests', () => {
  // 'off' is the one disabled service; 'new' gets no state below, as before its first start.
  const services = ['fails', 'noVpn', 'noProxy', 'signedOut', 'sleeps', 'fine', 'new', 'off'].map(
    (id) => ({ id, enabled: id !== 'off' }) as ServiceInstance,
  );
  // 'fails' is also signed out, which shows that the error wins. 'fine' has null for loggedIn,
  // which must not count as signed out.
  const states = {
    fails: { status: 'error', error: { kind: 'dns' }, loggedIn: false },
    noVpn: { status: 'error', error: { kind: 'proxy' } },
    noProxy: { status: 'error', error: { kind: 'system_proxy' } },
    signedOut: { status: 'ready', loggedIn: false },
    sleeps: { status: 'hibernated', loggedIn: false },
    fine: { status: 'ready', loggedIn: null },
    off: { status: 'error' },
  } as unknown as ServiceRuntimeStates;
  // Compares the whole record, so an additional service would fail the test too.
  assert.deepEqual(servicesNeedingAttention(services, states), {
    fails: 'error',
    noVpn: 'proxy',
    noProxy: 'proxy',
    signedOut: 'signedOut',
  });
});
