// Hands messages, commits and leaves to the relay. After a lost race it catches up and makes them anew.
import { RELAY_LIMITS, type RelayParams } from '../../../shared/chat/relay-protocol';
import { detailOf, EngineError } from '../engine-error';
import type { Chronicle } from '../history/chronicle';
import type { Conditions } from '../history/conditions';
import type { Conversations } from '../history/conversations';
import { newId } from '../identity/signatures';
import type { RelayLink } from '../relay/relay-link';
import type { Store } from '../store/store';
import type { Envelope, Greeting } from './contents';
import { accountsIn, type Group, type Groups } from './groups';
import type { Inbox } from './inbox';
import type { Claimed } from './key-packages';
import { encodeState, encrypt, type Leaf, leavesOf, makeCommit, makeWayBack, proposeOwnRemoval } from './mls';
import type { Outbox } from './outbox';

export type Change = {
  add: Claimed[];
  remove: Leaf[];
  opening?: RelayParams<'commit'>['opening'];
  /**
   * Left out, it becomes the conversation's present title in `commit`. An explicit null is kept
   * and greets with no title.
   */
  title?: string | null;
};
export type Poster = ReturnType<typeof createPoster>;
export type PosterDeps = {
  store: Store;
  relay: Pick<RelayLink, 'ask'>;
  groups: Groups;
  inbox: Inbox;
  outbox: Pick<Outbox, 'takeBatch' | 'save'>;
  conversations: Pick<Conversations, 'get'>;
  chronicle: Pick<Chronicle, 'notePlaced'>;
  conditions: Pick<Conditions, 'change'>;
};

/**
 * Epoch and cursor come from one snapshot of the group, so the relay can tell when the sender is
 * behind.
 */
const placeOf = ({ id, epoch, cursor }: Group) => ({ conversationId: id, epoch, seenSeq: cursor });

/** Each operation answers false when the group has moved on meanwhile: look at it again, and try anew. */
export function createPoster({
  store,
  relay,
  groups,
  inbox,
  outbox,
  conversations,
  chronicle,
  conditions,
}: PosterDeps) {
  // True means that `post` went through. A refusal for being behind is answered with a catch-up
  // and false. Whatever else goes wrong is thrown on to the caller, and so is any refusal at
  // cursor 0.
  async function race({ id, cursor }: Group, post: () => Promise<unknown>) {
    try {
      await post();
      return true;
    } catch (error) {
      const refusal = detailOf(error);
      if (cursor === 0 || (refusal !== 'stale' && refusal !== 'unknown_group')) throw error;
      await inbox.catchUp();
      const now = groups.require(id);
      // It says that we are behind, and has nothing to show for it.
      if (now.cursor === cursor && !now.end && !now.problem) {
        // Sent with cursor 41 and still at 41 after the catch-up, the next try would be refused in
        // the same way. A noted problem ends the rounds in `settle` of the upkeep, which takes
        // such a group as done.
        conditions.change(id, { problem: refusal === 'stale' ? 'commit_rejected' : 'group_state_missing' });
      }
      return false;
    }
  }

  // Gives every post of the batch a number and a ciphertext for the present epoch, and stores both
  // before anything is sent.
  async function seal(group: Group) {
    const posts = outbox.takeBatch(group.id);
    let state = groups.stateOf(group.id);
    let { sentCount } = group;
    const { epoch } = group;
    // What was sealed in this epoch goes out as it is: receivers can skip only so many keys.
    const unsealed = posts.filter(({ sealed }) => sealed?.epoch !== epoch);
    // One after the other, because each encryption starts from the state that the one before it
    // left.
    for (const post of unsealed) {
      // A post sealed in an earlier epoch keeps its number and only gets new data. With
      // `sentCount` 7, a post that already has 7 stays 7, and a new one after it gets 8.
      const envelope: Envelope = {
        count: post.sealed?.count ?? ++sentCount,
        sentAt: post.sentAt,
        content: post.content,
      };
      const encrypted = await encrypt(state, JSON.stringify(envelope));
      state = encrypted.state;
      post.sealed = { count: envelope.count, epoch, data: encrypted.data };
    }
    // Advanced keys, count and sealed posts are stored together. Keys without posts would lose a
    // number for the receivers; posts without keys would let a later message use the same key
    // again.
    store.atomically(() => {
      groups.save({ ...group, sentCount }, state);
      unsealed.forEach(outbox.save);
    });
    return posts;
  }

  return Object.freeze({
    async sendBatch(group: Group) {
      // Sealed once for this epoch. After a lost race the caller comes again with the newer group,
      // and then the posts are encrypted anew.
      const posts = await seal(group);
      const messages = posts.map(({ postId, sealed }) => ({ postId, data: sealed!.data }));
      const mustBeSeen = posts.some(({ content }) => content.type === 'title');
      return race(group, async () => {
        const { placed } = await relay.ask('post', { ...placeOf(group), messages, mustBeSeen });
        // With an incomplete answer nothing is noted, so the posts stay in the outbox, sealed, for
        // the next try.
        if (placed.length !== posts.length) throw new EngineError('busy', { detail: 'server_fault' });
        chronicle.notePlaced(group.id, placed);
      });
    },
    async commit(group: Group, { add, remove, opening, title = conversations.get(group.id)?.title ?? null }: Change) {
      if (group.leaves.length + add.length - remove.length > RELAY_LIMITS.groupDevices)
        throw new EngineError('quota_exceeded');
      const members = accountsIn(group.leaves);
      // Accounts, not devices: two new devices of one account give one id, and a further device of
      // a present member gives none.
      const newAccountIds = [...new Set(add.map(({ certificate }) => certificate.accountId))].filter(
        (id) => !members.includes(id),
      );
      const greeting: Greeting = { title, newAccountIds };
      const made = await makeCommit(
        groups.stateOf(group.id),
        add.map(({ keyPackage }) => keyPackage),
        remove,
        greeting,
      );
      // `mend` in the upkeep catches this kind and marks the devices it wanted to add as
      // unreachable.
      if (!made) throw new EngineError('no_key_packages');

      const postId = newId();
      const { data, welcome, state } = made;
      // Only `pending` holds the new state; the group's own keys stay as they are until the commit
      // is read back. It is stored before the relay is asked, so a lost answer does not lose the
      // state.
      groups.save({ ...group, pending: { postId, title, state: Buffer.from(encodeState(state)).toString('base64') } });
      return race(group, async () => {
        // The place names the epoch before the commit, while members and way back are taken from
        // the state after it.
        await relay.ask('commit', {
          ...placeOf(group),
          postId,
          data,
          welcome,
          opening,
          members: leavesOf(state).map(({ deviceId }) => deviceId),
          wayBack: await makeWayBack(state),
        });
        await inbox.catchUp();
        // The catch-up should have read this very commit and settled it. If it is still pending,
        // the group has not moved on, and success must not be reported.
        if (groups.get(group.id)?.pending) throw new EngineError('busy', { detail: 'server_fault' });
      });
    },
    // A group with a problem ends here even if the relay refuses as stale or unknown, though the
    // answer is then still false. Its keys are not used: `data` is null.
    async leave(group: Group) {
      const data = group.problem ? null : await proposeOwnRemoval(groups.stateOf(group.id));
      const isTaken = await race(group, async () => {
        await relay.ask('leave', { ...placeOf(group), postId: newId(), data });
        await inbox.catchUp();
      });
      // A broken group reads no echo.
      if ((isTaken || group.problem) && !groups.require(group.id).end) conditions.change(group.id, { end: 'left' });
      return isTaken;
    },
  });
}
