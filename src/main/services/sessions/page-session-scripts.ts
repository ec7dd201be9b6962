// The two scripts that read session storage inside a page. They run in a world of their own, which the page's scripts
// cannot see, and never throw.
import { SNAPSHOT_MAX_KEYS, SNAPSHOT_ORIGIN_MAX_CHARS } from './page-session';

/** Answers JSON: the page's origin and its entries, or that there is too much. Read it with `parseSnapshot`. */
export const SESSION_SNAPSHOT_SCRIPT = `(() => {
  try {
    const storage = window.sessionStorage;
    const tooLarge = JSON.stringify({ big: 1 });
    if (storage.length > ${SNAPSHOT_MAX_KEYS}) return tooLarge;
    const entries = [];
    let chars = 0;
    for (let index = 0; index < storage.length; index++) {
      const key = storage.key(index);
      const value = key === null ? null : storage.getItem(key);
      if (value === null) continue;
      chars += key.length + value.length;
      if (chars > ${SNAPSHOT_ORIGIN_MAX_CHARS}) return tooLarge;
      entries.push([key, value]);
    }
    return JSON.stringify({ o: window.location.origin, e: entries });
  } catch {
    return null;
  }
})()`;

/** Answers how many keys look like a sign-in; -1 when the storage cannot be read. */
export const SESSION_PROBE_SCRIPT = `(() => {
  try {
    const storage = window.sessionStorage;
    const signIn = /auth|token|sess|jwt|login|user|account|oidc|msal|credential/i;
    let found = 0;
    for (let index = 0; index < Math.min(storage.length, ${SNAPSHOT_MAX_KEYS}); index++) {
      if (signIn.test(storage.key(index) ?? '')) found++;
    }
    return found;
  } catch {
    return -1;
  }
})()`;
