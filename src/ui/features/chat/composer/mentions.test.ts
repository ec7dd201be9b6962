import assert from 'node:assert/strict';
import { test } from 'vitest';
import { BUDI, SARI } from '../../../../testing/played-core/chat-samples';
import { mentionQueryAt, mentionsName, suggestMembers } from './mentions';

test('a mention begins with an "@" at the start of a word, and reaches to the caret', () => {
  const cases: ReadonlyArray<readonly [string, number, ReturnType<typeof mentionQueryAt>]> = [
    ['@', 1, { start: 0, query: '' }],
    ['Halo (@Sari', 11, { start: 6, query: 'sari' }],
    ['Halo @sari_w!', 8, { start: 5, query: 'sa' }],
    ['Halo @sari_w!', 13, null],
    ['sari@example', 12, null],
  ];
  for (const [text, caret, expected] of cases) assert.deepEqual(mentionQueryAt(text, caret), expected, text);
});

test('members are found by username or name, and mentioned by the whole username only', () => {
  const members = [
    { account_id: SARI, username: 'sari_w', display_name: 'Sari Wulandari' },
    { account_id: BUDI, username: null, display_name: 'Budi Wulan' },
  ];
  assert.deepEqual(suggestMembers(members, 'wulan'), [members[0]]); // nobody can mention Budi yet
  assert.deepEqual(
    ['Halo @Sari_W!', '@sari_w2', 'a@sari_w', '@sari'].map((text) => mentionsName(text, 'sari_w')),
    [true, false, false, false],
  );
});
