// How the owner of this computer proves it: by the app lock's secret, where there is one.

import type { LockMethod } from '../../../../../shared/privacy/lock-status';
import { useAppStore } from '../../../../state/store/app-store';
import type { LiveViewTranslator } from '../live-view-translator';

export const useLockMethod = () => useAppStore(({ lock }) => (lock.configured ? lock.method : null));

export const lockMethodWord = (method: LockMethod, { t }: LiveViewTranslator) =>
  t(method === 'pin' ? 'lockSecret.methodPin' : 'lockSecret.methodPassword');
