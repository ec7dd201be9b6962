// Whether the user can see the window now: what is meant for their eyes waits until then.
import { useSyncExternalStore } from 'react';
import { windowSeenResource } from '../../../state/live-resources/window-seen';

function onVisibility(listener: () => void) {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
}

export function useWindowSeen(): boolean {
  const isSeen = windowSeenResource.use(({ data }) => data === true);
  const isVisible = useSyncExternalStore(onVisibility, () => document.visibilityState === 'visible');
  return isSeen && isVisible;
}

function onFocusChange(listener: () => void) {
  window.addEventListener('focus', listener);
  window.addEventListener('blur', listener);
  return () => {
    window.removeEventListener('focus', listener);
    window.removeEventListener('blur', listener);
  };
}

export const useWindowFocused = () => useSyncExternalStore(onFocusChange, () => document.hasFocus());
