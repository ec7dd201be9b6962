// Without the built-in chat there are no accounts and no conversations.
import { REQUESTS_BY_FEATURE, type RequestOf } from '../../../shared/bridge/ui-messages';
import type { HvChatState } from '../../../shared/chat/hvchat-state';
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';

/** What there is to know of an account that is not running. */
export const chatStateOff = (): HvChatState => ({
  available: false,
  phase: 'off',
  reason: null,
  connection: 'offline',
  retryInMs: null,
  outbox: 0,
  accountId: null,
  deviceId: null,
  sessionEnded: null,
  unread: 0,
  mentionUnread: 0,
  epoch: 0,
  pendingOpen: null,
  link: null,
  holdsAik: null,
  beta: null,
  betaRevoked: false,
  unsent: { confirming: 0, held: 0, failed: 0 },
  lostSends: 0,
  discardedSent: 0,
  storageWarning: null,
});

const noAccounts = () => ({ accounts: [], max: 1, canAdd: false, adding: null });
const nothing = async () => {};
const acknowledged = async () => null;

export function createChatSubstitute() {
  const names = [...REQUESTS_BY_FEATURE.chatSession, ...REQUESTS_BY_FEATURE.chatAccounts];
  const unavailable = async () => ({ ok: false, error: 'unavailable' });
  const refusals = Object.fromEntries(names.map((name) => [name, unavailable])) as Record<
    RequestOf<'chatSession' | 'chatAccounts'>,
    typeof unavailable
  >;

  return markSubstitute({
    ...refusals,
    'hvchat:readState': async () => chatStateOff(),
    'hvchat:retryStart': async () => chatStateOff(),
    'hvchat:setViewing': nothing,
    'hvchat:ackLostSends': acknowledged,
    'hvchat:ackDiscardedSent': acknowledged,
    'hvchat:addAccountCancel': acknowledged,
    'hvchat:readAccounts': async () => noAccounts(),

    accounts: noAccounts,
    state: () => null,
    unsent: () => null,
    onChange: neverCalls,
    onEvent: neverCalls,
    onOpenRequest: neverCalls,
    onAccounts: neverCalls,
    applyConfigChatBeta() {},
    async validateLogins() {},
    badgeCount: () => 0,
    noticePending: () => false,
    hasLocalData: () => false,
    clearLocalData: nothing,

    start() {},
    stop: nothing,
    forceKill() {},
  });
}
