import assert from 'node:assert/strict';
import { test } from 'vitest';
import { parseLiveViewDialog } from './live-view-dialogs';

const cases: Array<[name: string, detail: unknown, expected: unknown]> = [
  ['a long text', JSON.stringify({ kind: 'alert', text: 'x'.repeat(250) }), { kind: 'alert', text: 'x'.repeat(200) }],
  ['no text', '{"kind":"print","text":5,"more":1}', { kind: 'print', text: '' }],
  ['another kind', '{"kind":"open","text":""}', null],
  ['too much', JSON.stringify({ kind: 'alert', text: 'x'.repeat(2_048) }), null],
  ['no JSON', '{', null],
  ['no text at all', { kind: 'alert', text: '' }, null],
];

for (const [name, detail, expected] of cases) {
  test(`a report with ${name}`, () => assert.deepEqual(parseLiveViewDialog(detail), expected));
}
