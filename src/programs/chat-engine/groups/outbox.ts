// What this device has to say, in the order in which it was said, until the relay has placed it.
import { RELAY_LIMITS } from '../../../shared/chat/relay-protocol';
import { newId } from '../identity/signatures';
import type { Store } from '../store/store';
import type { Content } from './contents';

export type Post = {
  postId: string;
  conversationId: string;
  content: Content;
  sentAt: number;
  /** Once it is counted it must go out: the others would miss its number. */
  sealed: { count: number; epoch: number; data: string } | null;
};
export type Outbox = ReturnType<typeof createOutbox>;

const BATCH_BYTES = 2_000_000;

export function createOutbox(store: Store, onQueued: () => void) {
  /** Being encrypted at this moment. */
  let taken: Post[] = [];
  const select = (condition: string, ...values: string[]): Post[] =>
    store
      .all<{ json: string }>(`SELECT json FROM outbox WHERE ${condition}`, ...values)
      .map(({ json }) => JSON.parse(json));
  const remove = (postId: string) => store.run('DELETE FROM outbox WHERE postId = ?', postId);

  function withdraw(posts: Post[]) {
    for (const { postId, sealed } of posts)
      if (!sealed && !taken.some((post) => post.postId === postId)) remove(postId);
  }

  return Object.freeze({
    add(conversationId: string, content: Content, sentAt = Date.now()) {
      const post: Post = { postId: newId(), conversationId, content, sentAt, sealed: null };
      const messageId = content.type === 'text' ? content.id : null;
      store.run(
        'INSERT INTO outbox VALUES (NULL, ?, ?, ?, ?)',
        post.postId,
        conversationId,
        messageId,
        JSON.stringify(post),
      );
      onQueued();
    },
    takeBatch(conversationId: string) {
      let bytes = 0;
      const oldest = select(`conversationId = ? ORDER BY place LIMIT ${RELAY_LIMITS.messagesAtOnce}`, conversationId);
      taken = oldest.filter(({ content }) => (bytes += Buffer.byteLength(JSON.stringify(content))) < BATCH_BYTES);
      return taken;
    },
    /** A newer copy of these files may have sealed it otherwise, with keys that this one believes to be unused. */
    hasSealed: (postId: string, epoch: number) => select('postId = ?', postId)[0]?.sealed?.epoch === epoch,
    /** Nobody waits for the earlier numbers any more. To the relay they are new posts, for it may know the old ones. */
    renew(conversationId: string) {
      for (const { postId, ...post } of select('conversationId = ?', conversationId)) {
        const renewed: Post = { ...post, postId: newId(), sealed: null };
        store.run(
          'UPDATE outbox SET postId = ?, json = ? WHERE postId = ?',
          renewed.postId,
          JSON.stringify(renewed),
          postId,
        );
      }
    },
    save: (post: Post) => store.run('UPDATE outbox SET json = ? WHERE postId = ?', JSON.stringify(post), post.postId),
    /** Answers it, unless it was settled before. */
    settle(conversationId: string, postId: string) {
      const [post] = select('conversationId = ? AND postId = ?', conversationId, postId);
      if (post) remove(postId);
      return post ?? null;
    },
    withdrawMessage: (conversationId: string, id: string) =>
      withdraw(select('conversationId = ? AND messageId = ?', conversationId, id)),
    withdrawTyping: () => withdraw(select("json ->> '$.content.type' = 'typing'")),
    clear: (conversationId: string) => store.run('DELETE FROM outbox WHERE conversationId = ?', conversationId),
    waitingConversations: () =>
      store.all<{ id: string }>('SELECT DISTINCT conversationId AS id FROM outbox').map(({ id }) => id),
    waitingMessages: () =>
      store.all<{ conversationId: string; id: string }>(
        'SELECT conversationId, messageId AS id FROM outbox WHERE messageId NOT NULL',
      ),
  });
}
