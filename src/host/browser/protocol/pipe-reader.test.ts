import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createPipeReader } from './pipe-reader';

function read(messages: readonly object[], chunkBytes: number) {
  const seen: unknown[] = [];
  const take = createPipeReader({
    onMessage: (text) => seen.push(JSON.parse(text)),
    onTooLarge: ({ head, tail }) => seen.push(`${head.slice(0, 7)}…${tail.slice(-4)}`),
    limitBytes: 10_000_000,
  });
  const stream = Buffer.from(messages.map((message) => `${JSON.stringify(message)}\0`).join(''));
  for (let at = 0; at < stream.length; at += chunkBytes) take(stream.subarray(at, at + chunkBytes));
  return seen;
}

const held = (body: object) => ({
  method: 'Fetch.requestPaused',
  params: { request: { url: 'https://é.example/', headers: { postData: '}' }, ...body, initialPriority: 'High' } },
  sessionId: 'S',
});

test('a held request comes without its body, whatever that holds and however the stream is cut', () => {
  const tricky = '},"postData":,"initialPriority":';
  const small = [held({ postData: tricky, hasPostData: true }), held({ hasPostData: true }), held({}), { id: 1 }];
  for (const chunkBytes of [1, 7, 65_536]) {
    assert.deepEqual(read(small, chunkBytes), [held({}), held({}), held({}), { id: 1 }]);
  }
  assert.deepEqual(read([held({ postData: tricky.repeat(400_000) }), { id: 1 }], 65_536), [held({}), { id: 1 }]);
});

test('a message that is too large is left out, and the next one is read', () => {
  const large = { id: 1, result: 'x'.repeat(11_000_000), sessionId: 'S' };
  assert.deepEqual(read([large, { id: 2 }], 65_536), ['{"id":1…"S"}', { id: 2 }]);
});
