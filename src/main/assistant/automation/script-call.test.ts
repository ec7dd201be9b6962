import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { MAX_SCRIPT_CHARS, type PageFunction, serializeCall, unwrapEnvelope } from './script-call';

const run = async (pageFunction: PageFunction, argument?: unknown) =>
  unwrapEnvelope(await runInNewContext(serializeCall(pageFunction, argument)));

test('an argument is never taken as code', async () => {
  const text = '\u2028"); throw `1` // \\';
  expect(await run('async function (given) { return given.text; }', { text })).toBe(text);
});

test.each([
  ['() => { throw "x"; }', 'x'],
  ['() => Promise.reject(new Error("y".repeat(1000)))', 'y'.repeat(300)],
  ['() => { throw Object.create(null); }', 'error'],
])('%s fails as an answer', async (source, text) => {
  await expect(run(source)).rejects.toMatchObject({ name: 'PageScriptError', message: `skrip halaman gagal: ${text}` });
});

test('what cannot run in a page is refused before', () => {
  for (const source of ['read() {}', 'class A {}', String(Math.max)])
    expect(() => serializeCall(source)).toThrow(TypeError);
  expect(() => serializeCall('x => x', 'a'.repeat(MAX_SCRIPT_CHARS))).toThrow(RangeError);
  expect(() => unwrapEnvelope(undefined)).toThrow('tidak berjalan');
});
