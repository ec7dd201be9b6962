// The cached threads, and changes to one of them.
import { type ChatThread, chatState, setChatState } from './chat-store';

const THREAD_CACHE_MAX = 6;

export const newThread = (): ChatThread => ({
  messages: [],
  hasOlder: false,
  hasNewer: false,
  loading: 'initial',
  failed: false,
  stalled: null,
  window: 0,
  firstUnreadSeq: null,
  jump: null,
  newestSeq: 0,
  arrivals: [],
});

export const threadOf = (conversationId: string): ChatThread | undefined => chatState().threads[conversationId];

type Patch = Partial<ChatThread> | ((thread: ChatThread) => Partial<ChatThread>);

/** Nothing for a conversation without a thread. */
export function updateThread(conversationId: string, patch: Patch) {
  setChatState((state) => {
    const thread = state.threads[conversationId];
    if (!thread) return state;
    const changes = typeof patch === 'function' ? patch(thread) : patch;
    return { threads: { ...state.threads, [conversationId]: { ...thread, ...changes } } };
  });
}

export function ensureThread(conversationId: string, first: Partial<ChatThread> = {}) {
  setChatState((state) =>
    state.threads[conversationId]
      ? state
      : { threads: { ...state.threads, [conversationId]: { ...newThread(), ...first } } },
  );
}

/** The threads that were cached first go first, but none with messages that only this page or the queue knows. */
export function evictThreads(keep: string) {
  const threads = Object.entries(chatState().threads);
  const dispensable = threads.filter(([id, { messages }]) => id !== keep && !messages.some((one) => one.localOnly));
  const dropped = new Set(dispensable.slice(0, Math.max(0, threads.length - THREAD_CACHE_MAX)).map(([id]) => id));
  if (dropped.size === 0) return;
  setChatState({ threads: Object.fromEntries(threads.filter(([id]) => !dropped.has(id))) });
}
