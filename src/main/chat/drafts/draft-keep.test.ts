import { expect, test } from 'vitest';
import { createDraftKeep } from './draft-keep';

const [ours, theirs] = ['0f8fad5b-d9cb-469f-a165-70867728950e', '7c9e6679-7425-40de-944b-e07fc1f90ae7'];

test('keeps drafts for the account that typed them, and for nobody else', () => {
  const holders = new Map([['one', ours]]);
  const keep = createDraftKeep((slot) => holders.get(slot) ?? null);
  const typed = { accountId: ours!, drafts: { a: 'Halo', b: 'Besok?' }, replies: { a: 'x1', c: 'x2' } };

  expect(keep.keepDrafts('one', { ...typed, accountId: theirs! })).toBe(false);
  expect(keep.keepDrafts('one', typed)).toBe(true);
  expect(keep.keptDrafts()).toEqual({ one: { ...typed, replies: { a: 'x1' } } });

  holders.set('one', theirs!);
  expect(keep.keptDrafts()).toEqual({});
  holders.set('one', ours!);
  expect(keep.keptDrafts()).toEqual({});
});

test('an empty list, a purge, and a slot or account that is gone forget them', () => {
  const keep = createDraftKeep(() => ours!);
  const typed = { accountId: ours!, drafts: { a: 'Halo' }, replies: {} };
  const endings = [
    () => keep.keepDrafts('one', { ...typed, drafts: {} }),
    () => keep.purge(),
    () => keep.retain(new Set(['two'])),
    () => keep.noteAccount('one', theirs!),
  ];
  for (const end of endings) {
    keep.keepDrafts('one', typed);
    keep.noteAccount('one', ours!);
    keep.retain(new Set(['one']));
    expect(Object.keys(keep.keptDrafts())).toEqual(['one']);
    end();
    expect(keep.keptDrafts()).toEqual({});
  }
});
