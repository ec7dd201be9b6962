// What the chat of one slot sees of its account: nothing while the slot is held back, and never another account.
import { attempt } from '../../../shared/base/attempt';
import { createEvent } from '../../../shared/base/event';
import type { AccountPort } from '../sessions/contract';
import { NO_ACCOUNT } from './primary-port';

export function narrowAccountPort(inner: AccountPort, accountId: string, isHeld: () => boolean = () => false) {
  const holdChanged = createEvent<void>(() => {});
  const read = () =>
    attempt(
      () => (isHeld() ? NO_ACCOUNT : inner.state()),
      () => NO_ACCOUNT,
    );
  const isOpen = () => read().signedInId === accountId;

  const port: AccountPort = Object.freeze({
    state: () => (isOpen() ? read() : NO_ACCOUNT),
    onChange(listener: () => void) {
      const ends = [holdChanged.on(listener), inner.onChange(listener)];
      return () => {
        for (const end of ends) end();
      };
    },
    async accessToken() {
      const token = isOpen() ? await inner.accessToken() : null;
      return isOpen() ? token : null;
    },
    refresh: async () => (isOpen() ? inner.refresh?.() : null),
  });
  return { port, noteHoldChange: () => holdChanged.emit() };
}
