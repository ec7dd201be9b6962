// Whether somebody can read the open conversation now: nothing counts as seen before.
import { coversContent, useOverlayState } from '../../../logic/view-host/overlay';
import { useDetailsShown, useSinglePane } from '../stage/pane-width';
import { useWindowFocused, useWindowSeen } from './use-window-seen';

export function useChatSeen(): boolean {
  const isFocused = useWindowFocused();
  const isWindowSeen = useWindowSeen();
  const isCovered = useOverlayState(coversContent);
  const isSingle = useSinglePane();
  const hasDetails = useDetailsShown();
  const isUnderDetails = isSingle && hasDetails;
  return isFocused && isWindowSeen && !isCovered && !isUnderDetails;
}
