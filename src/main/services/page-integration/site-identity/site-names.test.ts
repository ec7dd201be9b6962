import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceInstance } from '../../../../shared/services/service';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import type { PageHookContext } from '../../views/hooks/feature-hook';
import { createSiteNames } from './site-names';

async function setup(changes: Partial<ServiceInstance> = {}) {
  const host = createMemoryHost({ loadDocument: () => ({}) });
  const timers = createManualTimers();
  let service = testService('a', {
    type: 'custom',
    name: 'Layanan kustom 2',
    url: 'https://acme.example/',
    ...changes,
  });
  const change = (patch: Partial<ServiceInstance>) => {
    const previous = service;
    service = { ...service, ...patch };
    viewHook.onInstanceChanged?.(previous, service, undefined);
    return service;
  };
  const { viewHook } = createSiteNames({
    registry: { get: () => service, update: (_id, patch) => change(patch as Partial<ServiceInstance>) },
    isOnServiceHost: (_id, address) => address.startsWith('https://acme.example/'),
    timers,
    log: nullLogger,
  });
  const { page } = host.createView({ partition: 'persist:svc-a' });
  viewHook.onView?.({ instance: service, page } as PageHookContext);
  await page.load('https://acme.example/');
  return { timers, page, change, setTitle: host.drive.page(page).setTitle, name: () => service.name };
}

test('takes the first name that the site gives itself, once', async () => {
  const { page, setTitle, name } = await setup();
  setTitle('acme.example', false);
  await page.load('https://login.example/');
  setTitle('Other');
  await page.load('https://acme.example/');
  setTitle('Sign in');
  assert.equal(name(), 'Layanan kustom 2');
  setTitle('Inbox - Acme');
  setTitle('Inbox - Acme Two');
  assert.equal(name(), 'Acme');
});

for (const changes of [{ name: 'My CRM' }, { type: 'chat' }]) {
  test(`leaves a service alone that has ${JSON.stringify(changes)}`, async () => {
    const { setTitle, name } = await setup(changes);
    const before = name();
    setTitle('Acme');
    assert.equal(name(), before);
  });
}

test('gives up after a while, and begins again at a new address', async () => {
  const { timers, change, setTitle, name } = await setup();
  timers.advance(180_001);
  setTitle('Acme');
  assert.equal(name(), 'Layanan kustom 2');
  change({ url: 'https://acme.example/team' });
  setTitle('Acme Team');
  assert.equal(name(), 'Acme Team');
});

test('takes another name at another address, but never in place of the one that the user typed', async () => {
  const { change, setTitle, name } = await setup();
  setTitle('Acme');
  change({ url: 'https://acme.example/shop' });
  setTitle('Acme Shop');
  assert.equal(name(), 'Acme Shop');
  change({ name: 'My shop' });
  change({ url: 'https://acme.example/team' });
  setTitle('Acme Team');
  assert.equal(name(), 'My shop');
});
