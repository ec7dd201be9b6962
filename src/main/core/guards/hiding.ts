// Tells when a lock or the privacy screen begins to hide more than before: what still shows words of it must go.
import type { Dialogs } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { LockService } from '../../privacy/lock/contract';
import type { PrivacyScreen } from '../../privacy/privacy-screen/contract';

export type HidingDeps = {
  lock: Pick<LockService, 'status' | 'onChange'>;
  privacyScreen: Pick<PrivacyScreen, 'isActive' | 'onChange'>;
};

export function onHiding({ lock, privacyScreen }: HidingDeps, listener: () => void): Unsubscribe {
  function read() {
    const { locked, lockedServices = [] } = lock.status();
    return { locked, lockedServices, isDisguised: privacyScreen.isActive() };
  }
  let before = read();

  function changed() {
    const now = read();
    const hidesMore =
      (now.locked && !before.locked) ||
      (now.isDisguised && !before.isDisguised) ||
      now.lockedServices.some((id) => !before.lockedServices.includes(id));
    before = now;
    if (hidesMore) listener();
  }
  return createEndings([lock.onChange(changed), privacyScreen.onChange(changed)]).endAll;
}

/** For questions about no service in particular: one that is open by then goes without an answer. */
export function withdrawnOnHiding(deps: HidingDeps, messageBox: Dialogs['messageBox']): Dialogs['messageBox'] {
  return async (box, parent) => {
    const closing = new AbortController();
    const stopListening = onHiding(deps, () => closing.abort());
    try {
      return await messageBox({ ...box, signal: closing.signal }, parent);
    } finally {
      stopListening();
    }
  };
}
