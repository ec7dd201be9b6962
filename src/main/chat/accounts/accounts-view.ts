// The list of the chat accounts as the window's page sees it.
import { attempt } from '../../../shared/base/attempt';
import type { Lang } from '../../../shared/base/language';
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import type { HvChatAccountEntry, HvChatAccounts } from '../../../shared/chat/hvchat-state';
import { maskEmailHint } from '../../../shared/online/account-contract';
import type { AccountService } from '../../online/account/contract';
import type { OwnerGate } from '../../online/owner/contract';
import type { ChatLogins } from '../logins/chat-logins';
import { type Keyring, keyringWorks } from '../sessions/data/chat-folder';
import { type AccountLabel, hvChatAccountLabels } from './account-labels';
import type { AccountSlot } from './account-slots';

export type AccountsViewDeps = {
  slots: () => readonly AccountSlot[];
  logins: Pick<ChatLogins, 'list' | 'prefs' | 'maxAccounts' | 'adding'>;
  account: Pick<AccountService, 'signedInAs'>;
  owner: Pick<OwnerGate, 'state' | 'awaitingEvaluation'>;
  secrets: Keyring;
  lang: () => Lang;
};

const textOrNull = (text: string | null | undefined) => (text?.trim() ? text : null);

export function createAccountsView({ slots, logins, account, owner, secrets, lang }: AccountsViewDeps) {
  const isOwnerConfirmed = () =>
    attempt(
      () => owner.state() === 'ok' && !owner.awaitingEvaluation(),
      () => false,
    );

  function named() {
    const accounts = slots().map(({ slot, session }) => {
      const { username, displayName } = session.ownProfile() ?? {};
      const customLabel = textOrNull(logins.prefs(slot)?.customLabel)?.trim() ?? null;
      return { customLabel, username: textOrNull(username), displayName: textOrNull(displayName) };
    });
    const labels = hvChatAccountLabels(lang(), accounts);
    return accounts.map((names, place) => ({ ...names, label: labels[place]! }));
  }

  function mayAdd(max: number) {
    const [first] = slots();
    const state = first?.role === 'primary' ? first.session.state() : null;
    const extras = logins.list();
    return (
      state?.available === true &&
      state.beta?.access === true &&
      isOwnerConfirmed() &&
      keyringWorks(secrets) &&
      1 + extras.filter(({ login }) => login !== 'ended').length < max &&
      1 + extras.length < HVCHAT_ACCOUNTS_LIMITS.hardMax &&
      logins.adding() === null
    );
  }

  return Object.freeze({
    read(): HvChatAccounts {
      const extras = logins.list();
      const names = named();
      const accounts = slots().flatMap(({ slot, role, hold }, place): HvChatAccountEntry[] => {
        const extra = extras.find((entry) => entry.slot === slot);
        if (role === 'extra' && !extra) return [];
        const { label, ...own } = names[place]!;
        const email = extra ? extra.emailHint : (account.signedInAs()?.email ?? null);
        return [
          {
            slot,
            role,
            ...own,
            label: label.label,
            monogram: label.monogram,
            hue: label.hue,
            emailHint: email && maskEmailHint(email),
            login:
              !extra || extra.login === 'ended' ? (extra?.login ?? 'active') : hold.isHeld() ? 'paused' : extra.login,
            notify: logins.prefs(slot)?.notify ?? true,
          },
        ];
      });
      const max = logins.maxAccounts();
      return { accounts, max, canAdd: mayAdd(max), adding: logins.adding() };
    },
    /** For a notification's title; null while there is only one account. */
    labelOf(slot: string): AccountLabel | null {
      const place = slots().findIndex((record) => record.slot === slot);
      return slots().length > 1 ? (named()[place]?.label ?? null) : null;
    },
  });
}
