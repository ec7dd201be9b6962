// The methods about other people: their identity, blocking and reporting them, and what they learn of the user.
import { forbidden, invalidArgument } from '../engine-error';
import type { Parts } from '../engine-parts';
import { safetyDigits } from '../identity/safety-number';
import { fingerprintOf } from '../identity/signatures';
import type { Methods } from './methods';

export function peopleMethods(parts: Parts) {
  const {
    accountId: ownId,
    store,
    relay,
    own,
    directory,
    conversations,
    messages,
    preferences,
    notices,
    steps,
    online,
  } = parts;

  /** The key that the user is shown: a new one as soon as there is one. */
  function shownIdentity(accountId: string) {
    const contact = accountId === ownId ? null : directory.get(accountId);
    if (!contact) throw invalidArgument('account_id');
    return { contact, key: contact.offered?.key ?? contact.key };
  }

  function acceptShown(accountId: string, fingerprint: string, { isAccepted }: { isAccepted: boolean }) {
    const { contact, key } = shownIdentity(accountId);
    if (fingerprintOf(key) !== fingerprint) throw forbidden('identity_mismatch');
    if (isAccepted && contact.offered) directory.trust(accountId, key, contact.offered.list);
    steps.askForRound();
  }

  return {
    async 'safety.read'({ account_id: accountId }) {
      if (!directory.get(accountId)) await online(() => directory.watch([accountId]));
      const { contact, key } = shownIdentity(accountId);
      const digits = safetyDigits({ accountId, key }, { accountId: ownId, key: own.require().certificate.identityKey });
      return {
        digits,
        qr: `hvchat-safety:${digits}`,
        verified: contact.isVerified && !contact.offered,
        aik_fp: fingerprintOf(key),
      };
    },
    // Who has compared the new number has done more than accept it.
    'safety.setVerified': ({ account_id, aik_fp, verified }) =>
      store.atomically(() => {
        acceptShown(account_id, aik_fp, { isAccepted: verified });
        directory.setVerified(account_id, verified);
      }),
    'identity.accept': ({ account_id, aik_fp }) => acceptShown(account_id, aik_fp, { isAccepted: true }),

    'blocks.read': () => ({ accounts: preferences.blocked.get() }),
    async 'blocks.set'({ account_id: accountId, blocked }) {
      if (accountId === ownId) throw invalidArgument('account_id');
      await online(async () => {
        await relay.ask('block', { accountId, isBlocked: blocked });
        preferences.blocked.set([
          ...preferences.blocked.get().filter((id) => id !== accountId),
          ...(blocked ? [accountId] : []),
        ]);
        notices.showAnew(accountId);
      });
    },

    'privacy.read': () => ({ read_receipts: preferences.readReceipts.get() }),
    'privacy.set'({ read_receipts }) {
      preferences.readReceipts.set(read_receipts);
      return { read_receipts };
    },

    async 'reports.send'({ conversation_id: conversationId, account_id: accountId, reason, evidence: ids = [] }) {
      conversations.require(conversationId);
      const evidence = ids.map((id) => {
        const message = messages.find(conversationId, id);
        if (!message) throw invalidArgument('evidence');
        return { id, senderId: message.sender_account_id, sentAt: message.sent_at_ms, text: message.text ?? '' };
      });
      await online(() => relay.ask('report', { conversationId, accountId, reason, evidence }));
    },
  } satisfies Partial<Methods>;
}
