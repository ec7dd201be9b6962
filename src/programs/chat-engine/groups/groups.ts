// The MLS groups behind the conversations. They change only inside a step (see steps.ts).
import { hvChatServerProblem } from '../../../shared/chat/chat-records';
import { EngineError } from '../engine-error';
import type { Directory } from '../identity/directory';
import { openRecords } from '../store/records';
import type { Store } from '../store/store';
import type { Charter } from './contents';
import { decodeState, encodeState, type GroupState, type Leaf } from './mls';
import { decideCondition } from './roster-rules';

export type Group = {
  id: string;
  charter: Charter;
  epoch: number;
  leaves: Leaf[];
  /** Accounts that have left, and whose leaves the next commit removes. */
  leaving: string[];
  /** The highest `seq` that was read. */
  cursor: number;
  /** The highest `seq` of an own message, as the relay has answered. Earlier versions did not write it down. */
  placedSeq?: number;
  /** Entries are gone that this device has read or written before: it remembers too little, and its keys are spent. */
  isOldCopy?: boolean;
  sentCount: number;
  /** By device. Of one that was here first, the count is unknown until it writes. */
  receivedCounts: Record<string, number>;
  /** An own commit that the relay may or may not have taken. Only its echo brings the state (base64) into force. */
  pending: { postId: string; state: string; title: string | null } | null;
  problem: string | null;
  end: 'left' | 'removed' | null;
};
export type Groups = ReturnType<typeof createGroups>;

export const newGroup = (id: string, charter: Charter, leaves: Leaf[]): Group => ({
  id,
  charter,
  epoch: 0,
  leaves,
  leaving: [],
  cursor: 0,
  placedSeq: 0,
  sentCount: 0,
  receivedCounts: {},
  pending: null,
  problem: null,
  end: null,
});

/** Nothing that the relay may still say mends it: at best a member shows the way back into it. */
export const isBeyondRepair = ({ problem }: Pick<Group, 'problem'>) =>
  problem !== null && !hvChatServerProblem({ state: 'broken', problem });

export const accountsIn = (leaves: readonly Leaf[]) => [...new Set(leaves.map(({ accountId }) => accountId))];
export const peerIn = ({ kind, creatorId, guestId }: Charter, ownId: string) =>
  kind === 'group' ? null : creatorId === ownId ? guestId : creatorId;

export function createGroups(store: Store, directory: Pick<Directory, 'get'>) {
  const groups = openRecords<Group>(store, 'groups');
  /** Decoded when first needed. */
  const states = new Map<string, GroupState>();
  const conditionOf = (group: Group) => decideCondition(group, directory.get);

  function dropState(id: string) {
    store.run('DELETE FROM group_states WHERE id = ?', id);
    states.delete(id);
  }

  function require(id: string) {
    const group = groups.get(id);
    if (!group?.cursor) throw new EngineError('unknown_conversation');
    return group;
  }

  function requireActive(id: string) {
    const group = require(id);
    const { state } = conditionOf(group);
    if (state === 'active') return group;
    if (group.end) throw new EngineError('left');
    throw new EngineError(state === 'broken' ? 'conversation_broken' : 'conversation_blocked', {
      detail: group.problem ?? state,
    });
  }

  return Object.freeze({
    get: groups.get,
    require,
    conditionOf,
    /** Those that the relay has taken, and that this device is still in. */
    live: () => groups.all().filter(({ cursor, end }) => cursor > 0 && !end),
    /** Throws unless something may be sent there now. */
    requireActive,
    /** Throws where nothing may be said. While devices come and go, what is said waits in the outbox. */
    requireWritable(id: string) {
      const group = require(id);
      return conditionOf(group).state === 'blocked_roster' ? group : requireActive(id);
    },
    stateOf(id: string) {
      if (!states.has(id))
        states.set(
          id,
          decodeState(store.get<{ state: Buffer }>('SELECT state FROM group_states WHERE id = ?', id)!.state),
        );
      return states.get(id)!;
    },
    save(group: Group, state?: GroupState | null) {
      store.atomically(() => {
        groups.set(group.id, group);
        if (group.end) return dropState(group.id);
        if (!state || state === states.get(group.id)) return;
        store.run('REPLACE INTO group_states VALUES (?, ?)', group.id, encodeState(state));
        states.set(group.id, state);
      });
    },
    /** Only when all is read that the relay has: then a first commit without an echo was not taken. */
    dropUnopened() {
      for (const { id } of groups.all().filter(({ cursor }) => cursor === 0)) {
        store.atomically(() => {
          groups.remove(id);
          dropState(id);
        });
      }
    },
  });
}
