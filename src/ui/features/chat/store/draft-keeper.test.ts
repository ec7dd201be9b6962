import assert from 'node:assert/strict';
import { afterEach, test, vi } from 'vitest';
import type { KeptDrafts } from '../../../../shared/bridge/requests/chat';
import { installManualBridge } from '../../../../testing/fixtures/manual-bridge';
import { chatAccount, hexId, ME, readyState, SLOT } from '../../../../testing/played-core/chat-samples';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { chatState } from './chat-store';
import { DraftKeeper } from './draft-keeper';
import { setDraft } from './drafts';
import { attachChatStore } from './follow-core';

const [ROOM, EDITED] = [hexId(100), hexId(101)];
afterEach(() => void vi.useRealTimers());

test('what is typed without a pause is kept, to the last letter before a lock; what came back is not kept anew', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.stubGlobal('scheduler', { postTask: async () => {} });
  const core = installManualBridge();
  const kept = () => core.request('hvchat:keepDrafts').args[1] as KeptDrafts;
  const accounts = { accounts: [chatAccount()], max: 5, canAdd: true, adding: null };
  useHvChatShellStore.setState({ accounts, active: SLOT, open: true });
  attachChatStore();
  DraftKeeper.start();
  core.push('hvchat:changed', { slot: SLOT, state: readyState() });
  const edits = { [EDITED]: { targetId: hexId(1), text: 'Baru' } };
  const picked = { [ROOM]: { [hexId(7)]: 'sari' } };
  const before: KeptDrafts = { accountId: ME, drafts: { [ROOM]: 'Ha' }, replies: {}, edits, picked };
  await core.request('hvchat:keptDrafts').answer({ [SLOT]: before });
  assert.deepEqual(chatState().drafts, { [ROOM]: 'Ha', [EDITED]: 'Baru' });
  assert.deepEqual(chatState().composer, { [EDITED]: { mode: 'edit', targetId: hexId(1) } });
  vi.advanceTimersByTime(5_000);
  assert.ok(!core.waiting().includes('hvchat:keepDrafts'));

  for (const text of ['Hal', 'Halo', 'Halo S']) {
    setDraft(ROOM, text);
    vi.advanceTimersByTime(25);
  }
  assert.equal(kept().drafts[ROOM], 'Halo');
  setDraft(ROOM, 'Halo Sar');
  core.push('hvchat:handDraftsOver', null);
  await Promise.resolve();
  assert.equal(kept().drafts[ROOM], 'Halo Sar');
  setDraft(ROOM, 'Halo Sari');
  core.push('lock:changed', { locked: true });
  const last = kept();
  assert.equal(last.drafts[ROOM], 'Halo Sari');
  assert.deepEqual(last.picked, picked); // they are still mentioned
});
