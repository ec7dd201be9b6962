import { expect, test } from 'vitest';
import { DiagRecorder } from './diag-recorder';

test('keeps only positions, the last of each key, and remembers that a later candidate was needed', () => {
  const diag = new DiagRecorder('v1');
  diag.match({ composer: 2, app: 99, title: 'Sari', '6281234567': 1, 'Sari W': 0 });
  diag.match({ composer: -5, app: 0.7 });
  diag.step('type');
  expect(diag.toDiag()).toEqual({
    sel: 'v1',
    step: 'type',
    matched: { composer: -1, app: 0 },
    degraded: true,
    reload: false,
  });
  diag.match(Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`key${index}`, 0])));
  expect(Object.keys(diag.toDiag()!.matched)).toHaveLength(16);
});
