// Sends that the user discarded while they may still have gone out. Such a message is hidden until that is known.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { HVCHAT_HEX_ID_PATTERN } from '../../../../shared/chat/chat-forms';
import type { Logger } from '../../../base/logging/log';
import { errorCodeOf, type Keyring, keyringWorks, readSmallFile, writeSealed } from '../data/chat-folder';

const DISCARDED_MAX = 1_000;
const DISCARDED_TTL_MS = 7 * 24 * 60 * 60_000;
const DISCARDED_FILE_MAX_BYTES = 256 * 1_024;

type Discarded = { client_msg_id: string; conversation_id: string; at: number };
export type DiscardedIds = {
  /** An id counts only in its own conversation. */
  has(conversationId: string, messageId: string): boolean;
  /**
   * Adding an id again renews its time and makes it the newest.
   */
  add(conversationId: string, messageId: string): void;
  remove(messageId: string): void;
  removeConversation(conversationId: string): void;
};

export function memoryDiscardedIds(now: () => number, max = DISCARDED_MAX, lifetimeMs = DISCARDED_TTL_MS) {
  const ids = new Map<string, Discarded>(); // the newest last

  function prune() {
    // An entry exactly as old as the lifetime stays; it goes a millisecond later.
    for (const [id, { at }] of ids) if (at < now() - lifetimeMs) ids.delete(id);
    // A Map gives its keys in the order of insertion, so the oldest go first until the list fits.
    for (const id of ids.keys()) {
      if (ids.size <= max) break;
      ids.delete(id);
    }
  }
  function put(entry: Discarded) {
    // Setting a key that exists would keep its old place; deleting it first moves the entry to the
    // end, on which the pruning by age of insertion relies.
    ids.delete(entry.client_msg_id);
    ids.set(entry.client_msg_id, entry);
  }

  return Object.freeze({
    has(conversationId: string, messageId: string) {
      prune();
      return ids.get(messageId)?.conversation_id === conversationId;
    },
    add(conversationId: string, messageId: string) {
      put({ client_msg_id: messageId, conversation_id: conversationId, at: now() });
      prune();
    },
    // Like removeConversation, answers whether anything was removed, so that the sealed list
    // writes only after a change.
    remove: (messageId: string) => ids.delete(messageId),
    removeConversation(conversationId: string) {
      const own = [...ids.values()].filter((entry) => entry.conversation_id === conversationId);
      for (const { client_msg_id } of own) ids.delete(client_msg_id);
      return own.length > 0;
    },
    entries() {
      prune();
      return [...ids.values()];
    },
    load(list: readonly Discarded[]) {
      ids.clear();
      // Sorting restores the order that pruning needs. If an id comes twice, the later time wins;
      // on equal times the one further back in the given list wins, as the sort is stable.
      for (const entry of list.toSorted((one, other) => one.at - other.at)) put(entry);
      prune();
    },
  });
}

/**
 * The entries stay unknown here and are checked one by one later, so a single bad entry does not
 * cost the whole list.
 */
const FileSchema = v.object({ ids: v.fallback(v.array(v.unknown()), []) });
const Id = v.pipe(v.string(), v.regex(HVCHAT_HEX_ID_PATTERN));
const EntrySchema = v.object({ c: Id, i: Id, t: v.pipe(v.number(), v.finite()) });

export type DiscardedFileDeps = { folder: string; secrets: Keyring; now: () => number; log: Logger };

/** The same list, sealed in the account's folder. */
export function persistedDiscarded({ folder, secrets, now, log }: DiscardedFileDeps): DiscardedIds {
  const path = join(folder, 'discarded.bin');
  const list = memoryDiscardedIds(now);
  // Tells that the file's turn has come, not that reading it succeeded.
  let isLoaded = false;

  /** Without a keyring the file waits: it is read later, and joins what was discarded meanwhile. */
  function load() {
    if (isLoaded || !keyringWorks(secrets)) return;
    // Set before reading, so an unreadable file is tried once and the next save replaces it.
    isLoaded = true;
    try {
      const sealed = readSmallFile(path, DISCARDED_FILE_MAX_BYTES);
      if (!sealed) return;
      const { ids } = v.parse(FileSchema, JSON.parse(secrets.decrypt(sealed)));
      const stored = ids.flatMap((entry) => (v.is(EntrySchema, entry) ? [entry] : []));
      // The arguments are built before load clears the list, so what was discarded meanwhile is
      // still in them. It stands last and therefore wins over a stored entry of the same time.
      list.load([...stored.map(({ c, i, t }) => ({ conversation_id: c, client_msg_id: i, at: t })), ...list.entries()]);
    } catch (error) {
      log.warn('daftar kiriman HV Chat yang dibuang tidak terbaca; dimulai kosong', { err: errName(error) });
    }
  }

  function save() {
    // Before the file has been read, writing would destroy entries that this list does not know
    // yet.
    if (!isLoaded || !keyringWorks(secrets)) return;
    // These short keys are the ones that EntrySchema expects when the file is read back.
    const ids = list.entries().map(({ conversation_id: c, client_msg_id: i, at: t }) => ({ c, i, t }));
    attempt(
      () => (ids.length === 0 ? rmSync(path, { force: true }) : writeSealed(path, { v: 1, ids }, secrets)),
      (error) => log.warn('daftar kiriman HV Chat yang dibuang gagal disimpan', { err: errorCodeOf(error) }),
    );
  }

  attempt(
    () => rmSync(join(folder, 'discarded.json'), { force: true }), // an older, readable form
    () => {},
  );
  load();

  return Object.freeze({
    // Every method loads first, since the keyring may have begun to work after the list was
    // created.
    has(conversationId: string, messageId: string) {
      load();
      return list.has(conversationId, messageId);
    },
    add(conversationId: string, messageId: string) {
      load();
      list.add(conversationId, messageId);
      save();
    },
    remove(messageId: string) {
      load();
      // A merge made by load alone is not written; it reaches the disk with the next real change.
      if (list.remove(messageId)) save();
    },
    removeConversation(conversationId: string) {
      load();
      if (list.removeConversation(conversationId)) save();
    },
  });
}
