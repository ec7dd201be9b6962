// How many panes the chat's window has room for.
import { useWindowBelow } from '../../../logic/theme/window-size';
import { chatState, setChatState, useHvChatClientStore } from '../store/chat-store';

const SINGLE_BELOW = 860;
/** From here on there is room for the details beside a thread that can still be used. */
const DOCKED_FROM = 1_180;
/** From here on they are shown unasked. */
const WIDE_FROM = 1_360;

export const useSinglePane = () => useWindowBelow(SINGLE_BELOW);
/** The details lie beside the thread, not over it. */
export const useDockedDetails = () => !useWindowBelow(DOCKED_FROM);
export const isSinglePane = () => window.innerWidth < SINGLE_BELOW;
export const isWide = () => window.innerWidth >= WIDE_FROM;

export function useDetailsShown(): boolean {
  const hasRoom = !useWindowBelow(WIDE_FROM);
  return useHvChatClientStore(({ detailsPref, selectedId }) => selectedId !== null && (detailsPref ?? hasRoom));
}

export const areDetailsShown = () => chatState().selectedId !== null && (chatState().detailsPref ?? isWide());
export const toggleDetails = () => setChatState({ detailsPref: !areDetailsShown() });
