// Remembers whose chat a number has opened, so that the user reads a name when a message to it waits for approval.
// It lasts for one run of the application: nothing of it reaches the disk.
import { canonicalChatRef } from './ledger/digests';

const MOST_NAMES = 1_000;

export function createChatNames() {
  const names = new Map<string, string>();
  const keyOf = (serviceId: string, ref: string) => `${serviceId} ${canonicalChatRef(ref)}`;

  return Object.freeze({
    /** All of them name the same chat: first its number, then its title. */
    note(serviceId: string, [ref, name]: readonly string[]) {
      if (!ref || !name || canonicalChatRef(ref) === canonicalChatRef(name)) return;
      const key = keyOf(serviceId, ref);
      names.delete(key);
      names.set(key, name);
      if (names.size > MOST_NAMES) names.delete(names.keys().next().value!);
    },
    find: (serviceId: string, ref: string) => names.get(keyOf(serviceId, ref)) ?? null,
    clear: () => names.clear(),
  });
}
