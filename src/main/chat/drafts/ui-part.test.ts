import assert from 'node:assert/strict';
import { test } from 'vitest';
import { chatDraftsUiPart } from './ui-part';

test('what was typed in the chat is not shown while it is hidden, but the last words before that are kept', () => {
  const kept: unknown[] = [];
  const drafts = { accountId: '', drafts: {}, replies: {} };
  const chatDrafts = {
    keepDrafts: (slot: string) => kept.push(slot),
    keptDrafts: () => ({ slot: drafts }),
    handedDraftsOver() {},
  };
  let isHidden = true;
  const { requests } = chatDraftsUiPart(chatDrafts, () => isHidden, { debug() {} }).chatDrafts;
  requests['hvchat:keepDrafts']('slot', drafts);
  assert.deepEqual([kept, requests['hvchat:keptDrafts']()], [['slot'], {}]);
  isHidden = false;
  assert.deepEqual(requests['hvchat:keptDrafts'](), { slot: drafts });
});
