// What the server has said of the application's own account: whether it may chat, and how many accounts may in all.
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import type { Loading } from './loading';
import { betaOf, maxAccountsOf, type PrimaryBeta } from './login-rules';
import type { LoginsContext } from './logins-context';

export type PrimaryBetaDeps = Pick<LoginsContext, 'book' | 'primary' | 'changed'> & {
  loading: Pick<Loading, 'ensureLoaded'>;
};

const { hardMax } = HVCHAT_ACCOUNTS_LIMITS;
/**
 * A value out of range is dropped, not clamped: 0, 2.5 and `hardMax + 1` all give null. The index
 * schema takes only whole numbers from 1 to `hardMax`, so another value would make saving the
 * index throw.
 */
const checkedMax = (max: number | null) => (Number.isInteger(max) && max! >= 1 && max! <= hardMax ? max : null);

export function createPrimaryBeta({ book, primary, changed, loading }: PrimaryBetaDeps) {
  const read = () => betaOf(book.index, primary());

  function note(change: (before: PrimaryBeta | null) => { access: boolean; maxSeen: number | null }) {
    const identity = primary();
    if (!identity) return;
    // Loading replaces the index in memory, so it is tried before the earlier values are read. If
    // it fails, the note is still kept in memory, and `persistIndex` writes nothing until the
    // index was loaded.
    loading.ensureLoaded();
    const next = { digest: identity.digest, ...change(read()) };
    // The comparison depends on the order of the keys, which is the same here as in the schema. An
    // unchanged answer causes no write and no event.
    if (JSON.stringify(next) === JSON.stringify(book.index.primaryBeta)) return;
    book.index.primaryBeta = next;
    book.persistIndex();
    changed();
  }

  return Object.freeze({
    read,
    maxAccounts: () => maxAccountsOf(read()),
    /** A maximum that it was not told stays. */
    note: ({ access, accountsMax }: { access: boolean; accountsMax: number | null }) =>
      note((before) => ({ access, maxSeen: checkedMax(accountsMax) ?? before?.maxSeen ?? null })),
    // Leaves the access as it was. With nothing noted for this account yet, access is false, so
    // the extras stay paused whatever the maximum.
    noteMax(max: number) {
      const maxSeen = checkedMax(max);
      if (maxSeen !== null) note((before) => ({ access: before?.access ?? false, maxSeen }));
    },
  });
}
