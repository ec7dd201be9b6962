// A sign-out that did not reach the account API is made up for later, also in a later run.
import type { AccountContext } from '../account-context';
import type { AccountStore, PendingRevoke } from './account-store';

export type PendingRevokes = ReturnType<typeof createPendingRevoke>;

export function createPendingRevoke({ api, now, log }: AccountContext, store: AccountStore) {
  /** When it could not be sealed. */
  let inMemory: PendingRevoke | null = null;
  let running: Promise<void> | null = null;

  const read = () => inMemory ?? store.loadPendingRevoke();

  function keep(pending: PendingRevoke | null) {
    const isStored = pending !== null && store.savePendingRevoke(pending);
    inMemory = isStored ? null : pending;
    if (!isStored && store.secureAvailable()) store.clearPendingRevoke();
  }

  /** Unless another sign-out has taken its place meanwhile. */
  function replace(old: PendingRevoke, next: PendingRevoke | null) {
    if (read()?.refreshToken === old.refreshToken) keep(next);
  }

  async function revoke() {
    const pending = read();
    if (!pending) return;
    if (pending.expiresAt <= now()) return keep(null);
    // Only an access token can end a login, and getting one uses up the refresh token.
    const rotated = await api.refresh(pending.refreshToken, store.installId());
    if (!rotated.ok) {
      if (rotated.kind === 'http' && rotated.code === 'invalid_grant') replace(pending, null);
      return;
    }
    const { refresh_token, refresh_expires_in, access_token } = rotated.data;
    const next = { refreshToken: refresh_token, expiresAt: now() + refresh_expires_in * 1_000 };
    replace(pending, next);
    const ended = await api.logout(access_token);
    if (!ended.ok && !(ended.kind === 'http' && ended.status === 401)) return;
    replace(next, null);
    log.info('login yang ditinggalkan saat offline kini dicabut');
  }

  return Object.freeze({
    keep,
    process() {
      running ??= revoke().finally(() => {
        running = null;
      });
      return running;
    },
  });
}
