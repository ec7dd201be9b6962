// Whether the user can see the window now: what is meant for their eyes waits until then.
import { useEffect, useState, useSyncExternalStore } from 'react';
import { getBridge } from '../../../state/bridge/bridge';

function onVisibility(listener: () => void) {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
}

export function useWindowSeen(): boolean {
  const [isSeen, setIsSeen] = useState(false);
  const isVisible = useSyncExternalStore(onVisibility, () => document.visibilityState === 'visible');
  useEffect(() => {
    let isSettled = false; // an event is newer than the answer
    const end = getBridge().on('window:seenChanged', (next) => {
      isSettled = true;
      setIsSeen(next);
    });
    getBridge()
      .invoke('window:isSeen')
      .then((answer) => {
        if (!isSettled) setIsSeen(answer);
      })
      .catch(() => {}); // then the next event tells
    return () => {
      isSettled = true;
      end();
    };
  }, []);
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
