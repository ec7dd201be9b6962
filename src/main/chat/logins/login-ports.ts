// The further accounts as others see them: the list, and for each chat a view of its own account alone.
import { createEvent, type Event } from '../../../shared/base/event';
import { isHvChatSlot } from '../../../shared/chat/account-limits';
import type { AccountPort } from '../sessions/contract';
import { betaOf, type LoginState, loginStates } from './login-rules';
import type { LoginsContext } from './logins-context';
import type { SlotTokens } from './slot-tokens';

export type ChatLoginListEntry = {
  slot: string;
  accountId: string;
  login: LoginState;
  customLabel: string | null;
  notify: boolean;
  addedAt: number;
  emailHint: string | null;
};

export type LoginPortsDeps = { tokens: Pick<SlotTokens, 'slotToken' | 'refreshSlot'>; isOwnerConfirmed: () => boolean };

export function createLoginPorts(
  { book, store, visible, primary, log }: Pick<LoginsContext, 'book' | 'store' | 'visible' | 'primary' | 'log'>,
  { tokens, isOwnerConfirmed }: LoginPortsDeps,
) {
  // One entry stays for each slot asked for, so every chat with that slot shares one port. Entries
  // are not dropped when the account goes, and so its listeners still hear of that.
  const ports = new Map<string, { port: AccountPort; changed: Event<void>; lastId: string | null }>();

  function list(): ChatLoginListEntry[] {
    const extras = visible();
    // The states are matched to the accounts by place, so both must come from the same sorted
    // list. The primary account counts as one: with a maximum of 3, the first two live extras are
    // active and the third is paused.
    const states = loginStates(extras, betaOf(book.index, primary()));
    return extras.map(({ slot, account, label, notify, addedAt }, place) => ({
      slot,
      accountId: account.id,
      login: states[place]!,
      customLabel: label,
      notify,
      addedAt,
      emailHint: account.emailHint,
    }));
  }

  // Worked out afresh at each call. A login in memory is not enough: the slot must not be on its
  // way out, the keyring must be open and the owner confirmed.
  function openId(slot: string): string | null {
    if (!book.login(slot) || book.busySlots.has(slot) || !store.isOpen() || !isOwnerConfirmed()) return null;
    const entry = list().find((listed) => listed.slot === slot);
    return entry?.login === 'active' ? entry.accountId : null;
  }

  function createPort(slot: string) {
    const changed = createEvent<void>((err) => log.warn('pendengar login chat melempar error', { err }));
    const port: AccountPort = Object.freeze({
      state: () => ({ signedInId: openId(slot), dataVersion: 0 }),
      onChange: (listener: () => void) => changed.on(listener),
      async accessToken() {
        // Asked again after the wait, because the account may have been paused or signed out
        // meanwhile. The token is then held back.
        const token = openId(slot) ? await tokens.slotToken(slot) : null;
        return openId(slot) ? token : null;
      },
      refresh: async () => void (openId(slot) && (await tokens.refreshSlot(slot))),
    });
    return { port, changed, lastId: openId(slot) };
  }

  return Object.freeze({
    list,
    /** Null where no further account has that slot. */
    port(slot: string): AccountPort | null {
      if (!isHvChatSlot(slot) || !book.extra(slot)) return null;
      const known = ports.get(slot) ?? createPort(slot);
      ports.set(slot, known);
      return known.port;
    },
    /** Tells each chat whose account has come or gone. */
    announce() {
      for (const [slot, entry] of ports) {
        const id = openId(slot);
        if (id === entry.lastId) continue;
        // Noted before the event goes out, so a listener that leads back here finds no difference
        // and is not told twice.
        entry.lastId = id;
        entry.changed.emit();
      }
    },
  });
}
