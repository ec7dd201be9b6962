// An answer that comes after the account, the lock or the privacy screen changed must not be used. Each reset of the data
// begins a new generation; whoever waits for an answer takes a token before, and looks at it afterwards.
import { type ChatView, chatState, noChatData, setChatState } from './chat-store';

export type ChatToken = { readonly slot: string | null; readonly generation: number };

let generation = 0;

export const currentToken = (): ChatToken => ({ slot: chatState().slot, generation });
export const isStillCurrent = (token: ChatToken) => token.generation === generation && token.slot === chatState().slot;

/** Something that is kept beside the store and begins anew with each generation. */
export function perGeneration<Kept>(make: () => Kept): () => Kept {
  let kept = make();
  let madeIn = generation;
  return () => {
    if (madeIn !== generation) {
      kept = make();
      madeIn = generation;
    }
    return kept;
  };
}

/** A timer that ends with its generation. The answer ends it before. */
export function afterDelay(ms: number, run: () => void): () => void {
  const begun = generation;
  const timer = setTimeout(() => {
    if (begun === generation) run();
  }, ms);
  return () => clearTimeout(timer);
}

export function resetChatData(patch: Partial<ReturnType<typeof chatState>> = {}) {
  generation++;
  setChatState({ ...noChatData(), ...patch } satisfies Partial<ChatView> & ReturnType<typeof noChatData>);
}
