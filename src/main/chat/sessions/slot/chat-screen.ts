// What the user can see of a slot's chat.
import { attempt } from '../../../../shared/base/attempt';
import type { HvChatSessionDeps } from '../contract';

export type ChatScreen = ReturnType<typeof createChatScreen>;
export type ChatScreenDeps = Pick<HvChatSessionDeps, 'lock' | 'privacyScreen' | 'windowFocused'>;

/** Locked or covered: nobody may read anything. */
export const createGate =
  ({ lock, privacyScreen }: Pick<HvChatSessionDeps, 'lock' | 'privacyScreen'>) =>
  () =>
    attempt(
      () => lock.isLocked() || privacyScreen.isActive(),
      () => true,
    );

export function createChatScreen({ lock, privacyScreen, windowFocused }: ChatScreenDeps) {
  /** The page has read a state, so it can show alerts. */
  let isReady = false;
  let openConversation: string | null = null;

  const isGated = createGate({ lock, privacyScreen });
  const isFocused = () => attempt(windowFocused, () => false);

  return Object.freeze({
    isGated,
    isFocused,
    canShow: () => isReady && !isGated(),
    /** Answers false when it was ready before. */
    markReady(): boolean {
      if (isReady) return false;
      isReady = true;
      return true;
    },
    /** Null: the page shows none. */
    setOpen(conversationId: string | null) {
      openConversation = conversationId;
    },
    isConversationOnScreen: (conversationId: string) =>
      openConversation === conversationId && isFocused() && !isGated(),
  });
}
