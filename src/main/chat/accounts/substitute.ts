// Without the built-in chat there are no accounts and no conversations.
import { REQUESTS_BY_FEATURE, type RequestOf } from '../../../shared/bridge/ui-messages';
import { hvChatStateOff } from '../../../shared/chat/hvchat-state';
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';

const noAccounts = () => ({ accounts: [], max: 1, canAdd: false, adding: null });
const nothing = async () => {};
const acknowledged = async () => null;

export function createChatSubstitute() {
  const names = [...REQUESTS_BY_FEATURE.chatSession, ...REQUESTS_BY_FEATURE.chatAccounts];
  const unavailable = async () => ({ ok: false as const, error: 'unavailable' });
  const refusals = Object.fromEntries(names.map((name) => [name, unavailable])) as Record<
    RequestOf<'chatSession' | 'chatAccounts'>,
    typeof unavailable
  >;

  return markSubstitute({
    ...refusals,
    'hvchat:readState': async () => hvChatStateOff(),
    'hvchat:retryStart': async () => hvChatStateOff(),
    'hvchat:setViewing': nothing,
    'hvchat:ackLostSends': acknowledged,
    'hvchat:ackDiscardedSent': acknowledged,
    'hvchat:addAccountCancel': acknowledged,
    'hvchat:readAccounts': async () => noAccounts(),

    accounts: noAccounts,
    state: () => null,
    unsent: () => null,
    holdsInstall: () => false,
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
