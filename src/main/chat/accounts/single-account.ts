// Runs the chat of the account that is signed in. Further accounts have no place here yet.
import { randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { createEvent } from '../../../shared/base/event';
import type { RequestOf } from '../../../shared/bridge/ui-messages';
import { REQUESTS_BY_FEATURE } from '../../../shared/bridge/ui-messages';
import { type HvChatAccounts, hvChatStateOff } from '../../../shared/chat/hvchat-state';
import type { HvChatSession, HvChatSessionDeps } from '../sessions/contract';
import { HVCHAT_DIR } from '../sessions/data/chat-folder';
import { hasHvChatLocalData } from '../sessions/data/chat-traces';
import { createHvChatSession } from '../sessions/session';
import type { HvChatManager } from './contract';

type Given = Omit<HvChatSessionDeps, 'slot' | 'primary' | 'accountId' | 'notify'>;
export type SingleAccountDeps = Given & {
  openSecurity: () => Promise<void>;
};

export function createSingleAccount({ openSecurity, ...given }: SingleAccountDeps): HvChatManager {
  const slot = randomBytes(6).toString('hex');
  const session: HvChatSession = createHvChatSession({
    ...given,
    slot,
    primary: true,
    get accountId() {
      return given.account.state().signedInId ?? '';
    },
    notify: { tagPrefix: `hv-chat-${slot}-`, group: `hv-chat-${slot}`, legacyGroup: 'hv-chat', label: () => null },
  });
  const accountsChanged = createEvent<HvChatAccounts>((err) =>
    given.log.warn('pendengar HV Chat melempar error', { err }),
  );

  function accounts(): HvChatAccounts {
    if (!session.state().available || given.account.state().signedInId === null) {
      return { accounts: [], max: 1, canAdd: false, adding: null };
    }
    const { username, displayName } = session.ownProfile() ?? { username: null, displayName: null };
    const label = username !== null ? `@${username}` : (displayName ?? 'HV Chat');
    const named = { label, customLabel: null, username, displayName, emailHint: null, monogram: 'H', hue: 0 };
    return {
      accounts: [{ slot, role: 'primary', ...named, login: 'active', notify: true }],
      max: 1,
      canAdd: false,
      adding: null,
    };
  }
  session.onChange(() => accountsChanged.emit(accounts()));

  const unavailable = async () => ({ ok: false as const, error: 'unavailable' });
  const routed = Object.fromEntries(
    REQUESTS_BY_FEATURE.chatSession.map((channel) => {
      const answer = session.requests[channel] as (...args: unknown[]) => Promise<unknown>;
      return [channel, async (given: string, ...args: unknown[]) => (given === slot ? answer(...args) : unavailable())];
    }),
  ) as unknown as Pick<HvChatManager, RequestOf<'chatSession'>>;

  return Object.freeze({
    ...routed,
    'hvchat:readState': async (wanted: string) =>
      wanted === slot ? session.requests['hvchat:readState']() : hvChatStateOff(),
    'hvchat:readAccounts': async () => accounts(),
    'hvchat:addAccountStart': unavailable,
    'hvchat:addAccountCancel': async () => null,
    'hvchat:removeAccount': unavailable,
    'hvchat:setAccountPrefs': unavailable,
    async 'hvchat:openSecurity'() {
      await openSecurity();
      return { ok: true as const, mode: 'plain' as const };
    },

    state: (wanted: string) => (wanted === slot ? session.state() : null),
    unsent: () => session.state().unsent,
    hasLocalData: () => hasHvChatLocalData(given.userData),
    async clearLocalData() {
      await session.wipeHold();
      try {
        await rm(join(given.userData, HVCHAT_DIR), { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
      } finally {
        await session.wipeRelease();
      }
    },
    applyConfigChatBeta: ({ quotaOpen }: { quotaOpen: boolean }) => session.noteQuotaOpen(quotaOpen),
    async validateLogins() {},
    badgeCount: session.badgeCount,
    noticePending: () => session.state().lostSends + session.state().discardedSent > 0,
    onChange: (push: Parameters<HvChatManager['onChange']>[0]) => session.onChange((state) => push({ slot, state })),
    onEvent: (push: Parameters<HvChatManager['onEvent']>[0]) => session.onEvent((event) => push({ slot, event })),
    onOpenRequest: (push: Parameters<HvChatManager['onOpenRequest']>[0]) =>
      session.onOpenRequest(({ conversationId }) => push({ slot, conversationId })),
    onAccounts: accountsChanged.on,
    start: session.start,
    stop: session.stop,
    forceKill: session.forceKill,
  });
}
