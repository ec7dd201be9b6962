// How many panes the chat's window has room for.
import { useWindowBelow } from '../../../logic/theme/window-size';
import { chatState, setChatState, useHvChatClientStore } from '../store/chat-store';

const SINGLE_BELOW = 860;
const DOCKED_FROM = 1_360;

export const useSinglePane = () => useWindowBelow(SINGLE_BELOW);
/** The details lie beside the thread, not over it. */
export const useDockedDetails = () => !useWindowBelow(DOCKED_FROM);
export const isSinglePane = () => window.innerWidth < SINGLE_BELOW;
export const isDockedDetails = () => window.innerWidth >= DOCKED_FROM;

export function useDetailsShown(): boolean {
  const isDocked = useDockedDetails();
  return useHvChatClientStore(({ detailsPref, selectedId }) => selectedId !== null && (detailsPref ?? isDocked));
}

export const areDetailsShown = () => chatState().selectedId !== null && (chatState().detailsPref ?? isDockedDetails());
export const toggleDetails = () => setChatState({ detailsPref: !areDetailsShown() });
