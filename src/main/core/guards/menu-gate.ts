// A page's open menu shows words of that page and still acts on it, so it goes when a lock hides the page.
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { LockService } from '../../privacy/lock/contract';
import type { PrivacyScreen } from '../../privacy/privacy-screen/contract';

export type MenuGateDeps = {
  lock: Pick<LockService, 'status' | 'onChange'>;
  privacyScreen: Pick<PrivacyScreen, 'isActive' | 'onChange'>;
  closeMenu: () => void;
};

export function closeMenuOnHiding({ lock, privacyScreen, closeMenu }: MenuGateDeps): Unsubscribe {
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
    if (hidesMore) closeMenu();
  }
  return createEndings([lock.onChange(changed), privacyScreen.onChange(changed)]).endAll;
}
