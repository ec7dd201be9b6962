// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { hvChatStateOff } from '../../../../shared/chat/hvchat-state';
import { hasButton, showScreen } from '../../../../testing/fixtures/shown-screen';
import { SLOT } from '../../../../testing/played-core/chat-samples';
import { loadHvChatEnglish } from '../../../texts/chat/chat-translator';
import { AccountSlotContext } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { BetaGate } from './beta-gate';

const status = { access: false, source: null, quota_open: true, waitlisted: false, position: null, revoked: false };
for (const [name, beta, canJoin] of [
  ['has taken it away', { ...status, revoked: true }, false],
  ['takes nobody in', { ...status, quota_open: false }, false],
  ['does not know the account, as a new one', status, true],
] as const) {
  test(`a remembered access, where the server ${name}: ${canJoin ? 'can' : 'cannot'} be asked for again`, async () => {
    await loadHvChatEnglish('en');
    useHvChatClientStore.setState({ status: { ...hvChatStateOff(), phase: 'no_access', beta, betaRevoked: true } });
    await showScreen(() => (
      <AccountSlotContext value={SLOT}>
        <BetaGate />
      </AccountSlotContext>
    ));
    assert.equal(hasButton('Join the beta'), canJoin);
  });
}
