// Fetches what waits at the relay. A page's keys, messages and cursors are saved as one, and only then acknowledged.
import type { Entry } from '../../../shared/chat/relay-protocol';
import type { Chronicle } from '../history/chronicle';
import type { Conditions } from '../history/conditions';
import type { Directory } from '../identity/directory';
import type { RelayLink } from '../relay/relay-link';
import type { Store } from '../store/store';
import type { ComebackNotes } from './comebacks';
import type { createEntryReader, Draft } from './entry-reader';
import { type Groups, isBeyondRepair } from './groups';
import type { Happening } from './happenings';
import type { KeyPackages } from './key-packages';
import { makeWayBack } from './mls';

export type Inbox = ReturnType<typeof createInbox>;
export type InboxDeps = {
  store: Store;
  relay: Pick<RelayLink, 'ask' | 'login'>;
  directory: Pick<Directory, 'ids' | 'learn' | 'watch'>;
  groups: Groups;
  keyPackages: Pick<KeyPackages, 'restock'>;
  readEntry: ReturnType<typeof createEntryReader>;
  chronicle: Pick<Chronicle, 'write'>;
  conditions: Pick<Conditions, 'change'>;
  comebacks: Pick<ComebackNotes, 'strayIds'>;
  /** The account, or what it has at the relay, has changed. Without an id any may have. */
  onAccountNews: (accountId?: string) => void;
};

export function createInbox({
  store,
  relay,
  directory,
  groups,
  keyPackages,
  readEntry,
  chronicle,
  conditions,
  comebacks,
  onAccountNews,
}: InboxDeps) {
  let knownLogin: symbol | null = null;
  let keptId = 0;

  function draftOf(id: string): Draft | null {
    const group = groups.get(id);
    return group && { group: structuredClone(group), state: group.end ? null : groups.stateOf(id) };
  }

  async function readPage(entries: Entry[], nowMs: number) {
    const drafts = new Map<string, Draft>();
    const read: Array<{ entry: Entry; happenings: Happening[] }> = [];
    for (const entry of entries) {
      const reading = await readEntry(drafts.get(entry.conversationId) ?? draftOf(entry.conversationId), entry);
      if (!reading) continue;
      drafts.set(entry.conversationId, reading);
      read.push({ entry, happenings: reading.happenings });
    }
    if (drafts.size > 0) chronicle.write([...drafts.values()], read, nowMs);
  }

  /** True when something came, which the next fetch acknowledges. */
  async function drain() {
    for (let hasRead = false; ; ) {
      const { accounts, entries, hasMore, nowMs, stock } = await relay.ask('fetch', { keptId });
      for (const record of accounts) {
        directory.learn(record);
        onAccountNews(record.id);
      }
      await readPage(entries, nowMs);
      keptId = entries.reduce((highest, { id }) => Math.max(highest, id), keptId);
      hasRead ||= entries.length > 0;
      if (hasMore) continue;
      await keyPackages.restock(stock);
      return hasRead;
    }
  }

  /** A new connection: lists may have changed, and the relay may have lost or found groups. */
  async function beginAnew() {
    const { login } = relay;
    keptId = 0;
    onAccountNews();
    await directory.watch(directory.ids());
    const cursors = new Map(groups.live().map(({ id, cursor }) => [id, cursor]));
    const { groups: reported } = await relay.ask('listGroups', {});
    const lastSeqs = new Map(reported.map(({ id, lastSeq }) => [id, lastSeq]));
    await drain();
    store.atomically(() => {
      groups.dropUnopened();
      // All own messages of the version before are read now: from here on an unknown one is a sign of old files.
      for (const group of groups.live())
        if (group.placedSeq === undefined) groups.save({ ...group, placedSeq: group.cursor });
      for (const group of groups.live()) {
        const { id, problem: known, isOldCopy } = group;
        const isGivenUp = isBeyondRepair(group);
        if (!cursors.has(id) || (isGivenUp && !isOldCopy)) continue;
        const isMissing = (lastSeqs.get(id) ?? 0) < cursors.get(id)!;
        const problem = isMissing ? 'group_state_missing' : isGivenUp ? known : null;
        if (problem !== known) conditions.change(id, { problem });
        if (problem) comebacks.strayIds.add(id); // or it is the device that is out
      }
      for (const { id, lastSeq } of reported) {
        const group = groups.get(id);
        if (!group || group.end) comebacks.strayIds.add(id);
        // What lies behind a forbidden commit is not missed: a way back would lead to what that has made of the group.
        else if (group.cursor < lastSeq && group.problem !== 'commit_invalid')
          conditions.change(id, { isOldCopy: true });
      }
    });
    for (const { id, hasWayBack } of reported) {
      const group = groups.get(id);
      if (hasWayBack || !group || group.end || group.problem || group.isOldCopy) continue;
      const wayBack = await makeWayBack(groups.stateOf(id));
      await relay.ask('keepWayBack', { conversationId: id, epoch: group.epoch, wayBack });
    }
    knownLogin = login;
    return true;
  }

  return Object.freeze({ catchUp: () => (knownLogin === relay.login ? drain() : beginAnew()) });
}
