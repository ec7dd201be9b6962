import assert from 'node:assert/strict';
import { test } from 'vitest';
import { chatDraftsUiPart } from './ui-part';

test('what was typed in the chat is neither kept nor shown while it is hidden', () => {
  const kept: unknown[] = [];
  const drafts = { accountId: '', drafts: {}, replies: {} };
  const chatDrafts = { keepDrafts: (slot: string) => kept.push(slot), keptDrafts: () => ({ slot: drafts }) };
  let isHidden = true;
  const { requests } = chatDraftsUiPart(chatDrafts, () => isHidden, { debug() {} }).chatDrafts;
  requests['hvchat:keepDrafts']('slot', drafts);
  assert.deepEqual([kept, requests['hvchat:keptDrafts']()], [[], {}]);
  isHidden = false;
  requests['hvchat:keepDrafts']('slot', drafts);
  assert.deepEqual([kept, requests['hvchat:keptDrafts']()], [['slot'], { slot: drafts }]);
});
