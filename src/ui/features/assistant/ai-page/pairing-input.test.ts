import assert from 'node:assert/strict';
import { test } from 'vitest';
import { normalizePairingInput } from './pairing-input';

// A bar stands for the caret.
const cases: Array<[typed: string, shown: string, ...marks: Array<'complete' | 'rejected'>]> = [
  ['abcde fghjk|', 'ABCDE-FGHJK|', 'complete'],
  ['ABCDE\u2013FGHJK\n|', 'ABCDE-FGHJK|', 'complete'],
  ['ABCDEFGHJKLM|', 'ABCDE-FGHJK|', 'complete'],
  ['ABCDE-FGHJ|', 'ABCDE-FGHJ|'],
  ['o0i1|', '|', 'rejected'],
  ['ABo|CD', 'AB|CD', 'rejected'],
  ['ABCDEF|', 'ABCDE-F|'],
  ['AB|DE-FGHJK', 'AB|DEF-GHJK'],
  ['ABCDE|FGHJK', 'ABCDE|-FGHJK', 'complete'],
];
for (const [typed, shown, ...marks] of cases) {
  test(`${JSON.stringify(typed)} shows as ${shown}`, () => {
    const input = normalizePairingInput(typed.replace('|', ''), typed.indexOf('|'));
    assert.equal(`${input.value.slice(0, input.caret)}|${input.value.slice(input.caret)}`, shown);
    assert.deepEqual(
      (['complete', 'rejected'] as const).filter((mark) => input[mark]),
      marks,
    );
  });
}
