// When the lock covers the window.
import { createElement, lazy, useState } from 'react';
import type { FullScreenSlot } from '../../../logic/model/full-screen-slot';
import { useAppStore } from '../../../state/store/app-store';
import { isAppLocked } from '../../../state/store/selectors';
import { watchPointerPresses } from './pad/biometric-episodes';

let loaded: FullScreenSlot['Screen'] | undefined;

async function loadScreen() {
  loaded = (await import('./app-lock-screen')).AppLockScreen;
  return { default: loaded };
}
const ScreenOnDemand = lazy(loadScreen);

export const lockSlot: FullScreenSlot = {
  id: 'lock',
  useActive: () => useAppStore(isAppLocked),
  Screen() {
    const [Screen] = useState(() => loaded ?? ScreenOnDemand);
    return createElement(Screen);
  },
};

/** Once there is a secret the screen is fetched ahead: digits typed right after a lock must not get lost. */
export function followLock() {
  const endWatch = watchPointerPresses();
  const endWait = useAppStore.subscribe(({ lock }) => {
    if (!lock.configured) return;
    endWait();
    loadScreen().catch(() => {}); // it is loaded again when it is shown
  });
  return () => {
    endWatch();
    endWait();
  };
}
