import assert from 'node:assert/strict';
import { test, vi } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { createAskedResource, createLiveResource } from './live-resource';

function setup() {
  const loads: Array<PromiseWithResolvers<string>> = [];
  const pushes: Array<(value: string) => void> = [];
  const resource = createLiveResource<string>({
    load() {
      const load = withResolvers<string>();
      loads.push(load);
      return load.promise;
    },
    subscribe: (push) => pushes.push(push),
  });
  return { resource, loads, pushes, settle: () => new Promise((resolve) => setTimeout(resolve)) };
}

type PromiseWithResolvers<T> = {
  promise: Promise<T>;
  resolve: (value: T) => void;
  reject: (reason: unknown) => void;
};
function withResolvers<T>(): PromiseWithResolvers<T> {
  const parts = {} as PromiseWithResolvers<T>;
  parts.promise = new Promise((resolve, reject) => Object.assign(parts, { resolve, reject }));
  return parts;
}

test('however many screens need it, it is loaded and followed once', () => {
  const { resource, loads, pushes } = setup();
  resource.ensure();
  resource.ensure();
  assert.deepEqual([loads.length, pushes.length, resource.get().status], [1, 1, 'loading']);
});

test('a pushed value wins over every load that began before it', async () => {
  for (const end of ['resolve', 'reject'] as const) {
    const { resource, loads, pushes, settle } = setup();
    resource.ensure();
    pushes[0]!('pushed');
    loads[0]![end]('loaded');
    await settle();
    assert.deepEqual(resource.get(), { status: 'ready', data: 'pushed', error: null }, end);
  }
});

test('a failure shows only while there is nothing better', async () => {
  const { resource, loads, pushes, settle } = setup();
  resource.ensure();
  loads[0]!.reject(new Error('CoreError: offline'));
  await settle();
  assert.deepEqual(resource.get(), { status: 'error', data: null, error: 'offline' });

  pushes[0]!('first');
  void resource.refresh();
  loads[1]!.reject({});
  await settle();
  assert.deepEqual(resource.get(), { status: 'ready', data: 'first', error: 'error' });
});

test('a page that is busy asks once for all that changed meanwhile, also after a failure', async () => {
  const { push, request, waiting } = installManualBridge();
  const resource = createAskedResource('team:status', 'team:changed', String);
  const isAsking = () => vi.waitFor(() => assert.deepEqual(waiting(), ['team:status']));
  resource.ensure();
  await request('team:status').answer('first');
  for (const _ of 'many') push('team:changed', undefined);
  await isAsking();
  await request('team:status').fail();
  await isAsking();
  await request('team:status').answer('newest');
  assert.equal(resource.get().data, 'newest');
  push('team:changed', undefined);
  await isAsking();
});
