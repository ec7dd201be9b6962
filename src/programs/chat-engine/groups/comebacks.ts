// The way back into groups whose keys are an old copy, as after a restored backup. What such keys encrypt, the others
// take for a repeat, and drop. So the device gives up its leaf, and takes a new one with fresh keys.
import { isDeepStrictEqual } from 'node:util';
import * as v from 'valibot';
import { RELAY_LIMITS } from '../../../shared/chat/relay-protocol';
import { detailOf, EngineError } from '../engine-error';
import type { Conditions } from '../history/conditions';
import type { OwnDevice } from '../identity/own-device';
import { newId } from '../identity/signatures';
import type { RelayLink } from '../relay/relay-link';
import { type Charter, CharterText } from './contents';
import type { Groups } from './groups';
import type { Inbox } from './inbox';
import { comeBack, type GroupState, leavesOf } from './mls';
import { isCreator, isSoundRoster } from './roster-rules';

export type Comebacks = ReturnType<typeof createComebacks>;
/** What the reader of entries and the comebacks tell each other. */
export type ComebackNotes = {
  /** The relay counts this device in, but it has no keys for them, or believes that it is out. */
  strayIds: Set<string>;
  /** By `postId`, until the relay's echo brings it into force. */
  underway: Map<string, { state: GroupState; charter: Charter }>;
};
export type ComebacksDeps = {
  notes: ComebackNotes;
  relay: Pick<RelayLink, 'ask'>;
  own: Pick<OwnDevice, 'require'>;
  groups: Pick<Groups, 'get'>;
  inbox: Inbox;
  conditions: Pick<Conditions, 'change'>;
};

export function createComebacks({ notes, relay, own, groups, inbox, conditions }: ComebacksDeps) {
  /** Null when there is no way, or when it is not a member of this very conversation who shows it. */
  async function findWay(id: string) {
    const { wayBack, accountId } = await relay.ask('readWayBack', { conversationId: id });
    const made = wayBack ? await comeBack(wayBack, own.require()) : null;
    const charter = v.safeParse(CharterText, made?.charter);
    if (!made || !charter.success) return null;
    const { state, epoch, guide } = made;
    const leaves = leavesOf(state);
    const earlier = groups.get(id);
    const isSame = !earlier || (isDeepStrictEqual(earlier.charter, charter.output) && epoch >= earlier.epoch);
    const isSound =
      made.id === id &&
      guide.accountId === accountId &&
      (epoch > 1 || isCreator(charter.output, guide)) &&
      isSoundRoster(charter.output, leaves, RELAY_LIMITS.groupDevices);
    return isSame && isSound ? { ...made, charter: charter.output } : null;
  }

  function giveUp(id: string, refusal: string | null) {
    notes.strayIds.delete(id);
    const group = groups.get(id);
    if (!group?.cursor || group.end) return;
    if (refusal === 'stale') conditions.change(id, { end: 'removed' });
    else conditions.change(id, { problem: refusal ? 'group_state_missing' : 'commit_missed' });
  }

  return Object.freeze({
    strayIds: () => [...notes.strayIds],
    /** Others may have been faster: look whether it is still needed, and try again. */
    async comeBack(id: string) {
      const way = await findWay(id).catch((error) => {
        const refusal = detailOf(error);
        if (refusal === 'stale' || refusal === 'unknown_group') return refusal;
        throw error;
      });
      if (!way || typeof way === 'string') return giveUp(id, way);
      const { state, charter, epoch, data, wayBack } = way;
      const postId = newId();
      notes.underway.set(postId, { state, charter });
      try {
        await relay.ask('comeBack', { conversationId: id, epoch, postId, data, wayBack });
      } catch (error) {
        notes.underway.delete(postId);
        if (detailOf(error) !== 'stale') throw error;
      }
      await inbox.catchUp();
      if (notes.underway.delete(postId)) throw new EngineError('busy', { detail: 'server_fault' });
    },
  });
}
