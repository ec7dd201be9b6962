// An account as the chat knows it: under an id of its own, with the names that others see.
import { randomUUID } from 'node:crypto';
import { singleLine } from '../../shared/base/clean-text';
import { DAY_MS, isoTime } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { Refusal } from '../frame/refusal';

/**
 * Keeps one row for each account that has set something for the chat, and gives defaults for the
 * others. Reads go through `of` or `findBy`, and writes through `change`, which merges a patch
 * into the whole row. Names are tidied first, then checked against reserved words. Usernames have
 * further rules: a given-up one is kept for its former owner for 30 days, in which that account
 * can change only back to it. `formerUsername` and `renamedAt` together hold that state.
 */
export type Profile = {
  accountId: string;
  /** Made with the first chat token. */
  chatId: string | null;
  username: string | null;
  displayName: string | null;
  isDiscoverable: number;
  renamedAt: number | null;
  /** Given up with the last change. Until they may change it again, it stays theirs, and they can go back to it. */
  formerUsername: string | null;
};
export type Profiles = ReturnType<typeof createProfiles>;

/**
 * Serves two rules that must agree: how long an account waits for its next change, and how long
 * its former username is kept from others.
 */
const RENAME_PAUSE_MS = 30 * DAY_MS;
const MAX_NAME_LENGTH = 100;
const BRANDS = /halvana|hvchat/;
const ROLES = /\b(admin|administrator|official|resmi|support|moderator)\b/;

/**
 * Letters are compared without case, compatibility forms or invisible format characters, and
 * whatever is not a letter becomes a space. Brands are sought with the spaces taken out, so digits
 * or underscores between the letters do not hide them. Roles must be whole words: `support_42`
 * becomes `support ` and is reserved, while `badminton` is not, although it contains `admin`.
 */
function isReserved(name: string) {
  const words = name
    .normalize('NFKC')
    .toLowerCase()
    .replace(/\p{Cf}/gu, '')
    .replace(/[^\p{L}]+/gu, ' ');
  return BRANDS.test(words.replaceAll(' ', '')) || ROLES.test(words);
}

/**
 * Null means usable. A name of nothing but blanks and invisible characters counts as a `length`
 * problem too, since others would see no name.
 */
function displayNameProblem(name: string) {
  if (!/[^\s\p{Default_Ignorable_Code_Point}]/u.test(name) || name.length > MAX_NAME_LENGTH) return 'length';
  return isReserved(name) ? 'reserved_name' : null;
}

const plainUsername = (typed: string) => typed.trim().replace(/^@/, '').toLowerCase();

export function createProfiles({ database, clock }: Frame) {
  database.migrate('chat_profiles', [
    `CREATE TABLE chat_profiles (
      accountId TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, chatId TEXT UNIQUE, username TEXT UNIQUE,
      displayName TEXT, isDiscoverable INTEGER NOT NULL, renamedAt INTEGER)`,
    'ALTER TABLE chat_profiles ADD COLUMN formerUsername TEXT',
  ]);

  const findBy = (column: 'accountId' | 'chatId' | 'username', value: string) =>
    database.get<Profile>(`SELECT * FROM chat_profiles WHERE ${column} = ?`, value);
  // An account without a row gets these defaults, and nothing is written. It is discoverable until
  // it says otherwise.
  const of = (accountId: string): Profile =>
    findBy('accountId', accountId) ?? {
      accountId,
      chatId: null,
      username: null,
      displayName: null,
      isDiscoverable: 1,
      renamedAt: null,
      formerUsername: null,
    };

  function change(accountId: string, patch: Partial<Profile>) {
    const { chatId, username, displayName, isDiscoverable, renamedAt, formerUsername } = { ...of(accountId), ...patch };
    // The order is that of the table's columns, with `formerUsername` last because it was added
    // later.
    const values = [accountId, chatId, username, displayName, isDiscoverable, renamedAt, formerUsername];
    // REPLACE also deletes any other row with the same unique `username` or `chatId`. Whoever
    // patches a username must therefore have checked that it is free, as `setUsername` does.
    database.durably(() => database.run('REPLACE INTO chat_profiles VALUES (?, ?, ?, ?, ?, ?, ?)', ...values));
  }

  function renameAvailableAt({ renamedAt }: Profile) {
    return renamedAt !== null && renamedAt + RENAME_PAUSE_MS > clock.now()
      ? isoTime(renamedAt + RENAME_PAUSE_MS)
      : null;
  }

  /** Whoever took it at once could pass as the friend that others know by it. */
  function isKeptForSomebodyElse(username: string, accountId: string) {
    const sql = 'SELECT 1 FROM chat_profiles WHERE formerUsername = ? AND renamedAt > ? AND accountId <> ?';
    return database.get(sql, username, clock.now() - RENAME_PAUSE_MS, accountId) !== null;
  }

  return Object.freeze({
    of,
    withChatId: (chatId: string) => findBy('chatId', chatId),
    withUsername: (typed: string) => findBy('username', plainUsername(typed)),
    renameAvailableAt,
    ensureChatId(accountId: string) {
      // Made once and then kept, as no other patch here touches it.
      if (!of(accountId).chatId) change(accountId, { chatId: randomUUID() });
      return of(accountId).chatId!;
    },
    suggestDisplayName(accountName: string) {
      const name = singleLine(accountName);
      return displayNameProblem(name) ? null : name;
    },
    setDisplayName(accountId: string, typed: string) {
      const displayName = singleLine(typed);
      const code = displayNameProblem(displayName);
      const details = { fields: [{ field: 'display_name', code }] };
      if (code) throw new Refusal(422, 'display_name_invalid', 'This name cannot be used.', { details });
      change(accountId, { displayName });
    },
    setDiscoverable: (accountId: string, isOn: boolean) => change(accountId, { isDiscoverable: Number(isOn) }),
    /** A desktop may claim a first name. Only the portal may change it, so a stolen sign-in cannot take it away. */
    setUsername(accountId: string, typed: string, { mayRename }: { mayRename: boolean }) {
      const username = plainUsername(typed);
      const profile = of(accountId);
      if (!/^[a-z_][a-z0-9_]{2,29}$/.test(username)) throw new Refusal(422, 'username_invalid', 'This is no username.');
      if (username === profile.username) return;
      if (profile.username && !mayRename)
        throw new Refusal(403, 'username_rename_web_only', 'Change it on the Security page.');
      const until = renameAvailableAt(profile);
      if (until && username !== profile.formerUsername)
        throw new Refusal(409, 'username_change_too_soon', 'It was changed lately.', { details: { until } });
      // The account's own username has returned above, so a row found here belongs to another
      // account.
      if (isReserved(username) || findBy('username', username) || isKeptForSomebodyElse(username, accountId))
        throw new Refusal(409, 'username_unavailable', 'This username is not available.');
      // A first username starts no pause, so it can be changed at once. Going from `a` to `b`
      // starts the 30 days and keeps `a`. Going back to `a` on day 10 starts them anew and keeps
      // `b`.
      const renamedAt = profile.username ? clock.now() : null;
      change(accountId, { username, renamedAt, formerUsername: profile.username });
    },
  });
}
