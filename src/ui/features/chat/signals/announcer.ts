// Short texts for screen readers. Of a burst only the last is said.
import { createUiStore } from '../../../state/store/ui-store';

const SETTLE_MS = 150;

/** `seq` grows with each text, so that an equal one is said again. */
export const useHvChatAnnounceStore = createUiStore({ text: '', seq: 0 });

let timer: ReturnType<typeof setTimeout> | undefined;

export function announceHvChat(text: string) {
  if (text === '') return;
  clearTimeout(timer);
  timer = setTimeout(() => useHvChatAnnounceStore.setState(({ seq }) => ({ text, seq: seq + 1 })), SETTLE_MS);
}
