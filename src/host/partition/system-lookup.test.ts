import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createSystemLookup } from './system-lookup';

test('a name without an answer takes one thread however often it is wanted, and names of this computer none', async () => {
  const asked: string[] = [];
  const lookup = createSystemLookup((name) => new Promise(() => asked.push(name)));
  for (let times = 0; times < 6; times++) lookup('silent.example', { all: true }, () => {});
  const found = await new Promise((resolve) => lookup('chat.localhost', {}, (_error, address) => resolve(address)));
  assert.deepEqual([found, asked], ['127.0.0.1', ['silent.example']]);
});
