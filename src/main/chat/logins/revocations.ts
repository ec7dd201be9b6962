// Ends at the server every login that this computer lets go of: at once if possible, otherwise some later time.
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import type { Logger } from '../../base/logging/log';
import type { ApiClient } from '../../online/account/api/api-client';
import type { ApiFailure, ApiResult } from '../../online/account/api-result';
import { errorCodeOf } from '../sessions/data/chat-folder';
import type { RevokeItem, RevokeReason } from './login-records';
import type { LoginStore } from './login-store';

export type ChatTokens = Extract<Awaited<ReturnType<ApiClient['refreshChat']>>, { ok: true }>['data'];
export type Revocations = ReturnType<typeof createRevocations>;
export type RevocationsDeps = {
  store: Pick<LoginStore, 'loadRevokes' | 'saveRevokes'>;
  api: Pick<ApiClient, 'logout' | 'refreshChat'>;
  installId: () => string;
  now: () => number;
  log: Logger;
  isStopped: () => boolean;
};

const REFRESH_LIFE_MS = 5_184_000_000; // where nobody has said when it expires
const MAX_PENDING = HVCHAT_ACCOUNTS_LIMITS.pendingRevokesMax;

/** The server knows no such login any more. */
export const isInvalidGrant = (result: ApiResult<unknown>) =>
  !result.ok && result.kind === 'http' && result.code === 'invalid_grant';
export const hasStatus = (result: ApiResult<unknown>, ...statuses: number[]) =>
  !result.ok && result.kind === 'http' && statuses.includes(result.status);

export function createRevocations({ store, api, installId, now, log, isStopped }: RevocationsDeps) {
  /** The oldest first. */
  let items: readonly RevokeItem[] = [];
  let isRead = false;
  let isOwed = false;
  let running: Promise<void> | null = null;
  /** Refresh tokens that some step is using now. A second use would be refused, and end the login's trail. */
  const held: string[] = [];

  function keep(next: readonly RevokeItem[]) {
    const surplus = next.slice(0, -MAX_PENDING);
    if (surplus.length > 0) {
      log.warn('antrean pencabutan login chat penuh; entri tertua dibuang', {
        reasons: surplus.map((old) => old.reason),
      });
    }
    items = next.slice(-MAX_PENDING);
    isOwed = !isRead || !store.saveRevokes(items);
  }

  function hold(token: string) {
    held.push(token);
    return () => void held.splice(held.indexOf(token), 1);
  }

  function queueRevoke(
    refreshToken: string,
    expiresAt: number | null,
    reason: RevokeReason,
    origin?: 'issued',
  ): RevokeItem {
    const known = items.find((item) => item.refreshToken === refreshToken);
    if (known) return known;
    const at = now();
    const item = { refreshToken, expiresAt: expiresAt ?? at + REFRESH_LIFE_MS, reason, at, ...(origin && { origin }) };
    keep([...items, item]);
    return item;
  }

  const drop = (refreshToken: string) => {
    if (items.some((item) => item.refreshToken === refreshToken)) {
      keep(items.filter((item) => item.refreshToken !== refreshToken));
    }
  };

  /** After a rotation: the old token is spent, and the new one must be in the file before anything else happens. */
  function rotate(old: RevokeItem, { refresh_token: refreshToken, refresh_expires_in: lifeS }: ChatTokens): RevokeItem {
    const next = { ...old, refreshToken, expiresAt: now() + lifeS * 1_000 };
    const isQueued = items.some((item) => item.refreshToken === old.refreshToken);
    keep(isQueued ? items.map((item) => (item.refreshToken === old.refreshToken ? next : item)) : [...items, next]);
    return next;
  }

  async function logout(accessToken: string, reason: RevokeReason): Promise<ApiResult<unknown>> {
    const result = await api.logout(accessToken, reason);
    // An older server knows only the one reason.
    return reason !== 'logout' && hasStatus(result, 400, 422) ? api.logout(accessToken, 'logout') : result;
  }

  /** Answers null once nothing is left to end. `accessToken`: if there is one; getting it uses up the refresh token. */
  async function end(item: RevokeItem, accessToken?: string): Promise<ApiFailure | null> {
    const releases = [hold(item.refreshToken)];
    let current = item;
    try {
      if (accessToken) {
        const result = await logout(accessToken, item.reason);
        if (!result.ok && !hasStatus(result, 401)) return result;
        if (result.ok) return finish();
      }
      const rotated = await api.refreshChat(item.refreshToken, installId());
      if (isInvalidGrant(rotated)) return finish();
      if (!rotated.ok) return rotated;
      current = rotate(item, rotated.data);
      releases.push(hold(current.refreshToken));
      const result = await logout(rotated.data.access_token, item.reason);
      return result.ok || hasStatus(result, 401) ? finish() : result;
    } finally {
      for (const release of releases) release();
    }

    function finish() {
      drop(current.refreshToken);
      return null;
    }
  }

  async function processQueue(mayEndIssued: () => boolean) {
    read();
    for (const item of items) {
      if (isStopped()) return;
      const { refreshToken, origin, expiresAt, reason } = item;
      if (held.includes(refreshToken) || !items.includes(item)) continue;
      if (origin === 'issued' && !mayEndIssued()) continue;
      if (expiresAt <= now()) {
        drop(refreshToken);
        continue;
      }
      const failure = await end(item);
      if (failure?.kind === 'network') return;
      if (!failure) log.info('login akun tambahan yang tertinggal sudah dicabut di api', { reason });
    }
  }

  /** False while the file cannot be read. What was queued before is kept, behind what the file holds. */
  function read(): boolean {
    if (isRead) return true;
    const loaded = store.loadRevokes();
    if (loaded.status === 'unavailable') return false;
    isRead = true;
    const stored = loaded.status === 'ok' ? loaded.value : [];
    if (items.length > 0) keep([...stored, ...items]);
    else items = stored;
    return true;
  }

  /** Never throws. Answers whether the login has ended; if not, it stays in the queue. */
  async function attemptPending(item: RevokeItem, accessToken?: string): Promise<boolean> {
    try {
      return (await end(item, accessToken)) === null;
    } catch (error) {
      log.warn('pencabutan login chat gagal (tetap tertunda)', { errorCode: errorCodeOf(error) });
      return false;
    }
  }

  return Object.freeze({
    read,
    find: (refreshToken: string) => items.find((item) => item.refreshToken === refreshToken),
    count: () => items.length,
    /** All are on the disk, so that nothing is lost with the process. */
    isSaved: () => !isOwed,
    flush() {
      if (isOwed && isRead) keep(items);
    },
    hold,
    queueRevoke,
    drop,
    rotate,
    attemptPending,
    /** For tokens that nothing will use. Nobody waits for it. */
    revokeDetached({ access_token, refresh_token, refresh_expires_in }: ChatTokens) {
      void attemptPending(queueRevoke(refresh_token, now() + refresh_expires_in * 1_000, 'logout'), access_token);
    },
    /** One pass at a time. `mayEndIssued`: a login that was just issued is not in any record. */
    processPendingRevokes(mayEndIssued: () => boolean) {
      running ??= processQueue(mayEndIssued)
        .catch((error) => log.warn('pencabutan login chat tertunda gagal', { errorCode: errorCodeOf(error) }))
        .finally(() => {
          running = null;
        });
      return running;
    },
  });
}
