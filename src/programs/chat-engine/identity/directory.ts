// The accounts that this device knows, its own among them: their identity keys and their devices.
import { isDeepStrictEqual } from 'node:util';
import { type AccountRecord, type DeviceList, RELAY_LIMITS } from '../../../shared/chat/relay-protocol';
import type { RelayLink } from '../relay/relay-link';
import { openRecords } from '../store/records';
import type { Store } from '../store/store';
import type { Certificate } from './certificates';
import { type Contact, decideContact, decideStanding, firstContact } from './trust-rules';

export type Directory = ReturnType<typeof createDirectory>;
export type ContactChange = { accountId: string; before: Contact | null; after: Contact };
export type DirectoryDeps = {
  accountId: string;
  store: Store;
  relay: Pick<RelayLink, 'ask' | 'login' | 'end'>;
  /** Called inside the transaction. */
  onChange: (change: ContactChange) => void;
};

export function createDirectory({ accountId: ownId, store, relay, onChange }: DirectoryDeps) {
  const contacts = openRecords<Contact>(store, 'contacts');
  // The ids belong to one login. Once the relay link has another login, `watch` starts over with
  // an empty set and asks for each account again.
  let watched = { login: relay.login, ids: new Set<string>() };

  // An equal contact ends here, with no write and no `onChange`. Otherwise both happen in one
  // transaction, so the stored contact and what follows from it do not come apart.
  function set(accountId: string, after: Contact) {
    const before = contacts.get(accountId);
    if (isDeepStrictEqual(before, after)) return;
    store.atomically(() => {
      contacts.set(accountId, after);
      onChange({ accountId, before, after });
    });
  }

  // For this device's own account, another key on offer ends the relay link and is not stored. A
  // null decision, for an unknown account without a readable list, changes nothing.
  function learn(record: AccountRecord) {
    const contact = decideContact(contacts.get(record.id), record);
    if (record.id === ownId && contact?.offered) relay.end('identity_reset');
    else if (contact) set(record.id, contact);
  }

  /** Reads them from the relay, which reports their changes from then on. */
  async function watch(accountIds: readonly string[]) {
    if (watched.login !== relay.login) watched = { login: relay.login, ids: new Set() };
    const { ids: done } = watched;
    const wanted = [...new Set(accountIds)].filter((id) => !done.has(id));
    while (wanted.length > 0) {
      const ids = wanted.splice(0, RELAY_LIMITS.accountsAtOnce);
      const { accounts } = await relay.ask('watchAccounts', { ids });
      // Accounts that were not asked for are passed over.
      store.atomically(() => accounts.filter(({ id }) => ids.includes(id)).forEach(learn));
      // Marked only after the answer is stored: if `ask` throws, a later call asks for this batch
      // again.
      for (const id of ids) done.add(id);
    }
  }

  function trust(accountId: string, key: string, list: DeviceList) {
    const known = contacts.get(accountId);
    const formerKeys = known && known.key !== key ? [...known.formerKeys, known.key] : [];
    // Starting from `firstContact` drops an offered key, a rejected one and the verified mark, so
    // a verification has to be made anew. Only the availability is carried over.
    set(accountId, { ...firstContact(key), list, formerKeys, isAvailable: known?.isAvailable ?? true });
  }

  return Object.freeze({
    get: contacts.get,
    ids: contacts.ids,
    standingOf: (device: Certificate) => decideStanding(device, contacts.get(device.accountId)),
    learn,
    watch,
    /** Takes this key as the account's from now on. */
    trust,
    // The account must have a contact here already.
    setVerified: (accountId: string, isVerified: boolean) =>
      set(accountId, { ...contacts.get(accountId)!, isVerified }),
    /** For an account that is new here, the key in the group is the first one seen. */
    async meet(devices: readonly Certificate[]) {
      // The keys are stored before the relay is asked. If it then shows another key,
      // `decideContact` holds that one as offered; the other way round, the relay's key would
      // become the first one seen.
      store.atomically(() => {
        for (const { accountId, identityKey } of devices)
          if (!contacts.get(accountId)) set(accountId, firstContact(identityKey));
      });
      await watch(devices.map(({ accountId }) => accountId));
    },
  });
}
