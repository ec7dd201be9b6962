// Gives a page the session storage back that it had before its service slept, so that the person is still signed in.
import type { Core } from '../first-script/core';

export function restoreSessionStorage(core: Pick<Core, 'ask'>) {
  const { origin, protocol } = location;
  if (!/^https?:$/.test(protocol)) return;
  const entries = core.ask('svc:session-restore', [origin]);
  if (!entries || sessionStorage.length > 0) return; // what the page has by now is newer
  for (const [key, value] of entries) sessionStorage.setItem(key, value);
}
