// Keeps the logins of the further accounts usable. A refresh token works once, so each login has one rotation at a time.
import type { ApiResult } from '../../online/account/api-result';
import { describeFailure } from '../../online/account/session/tokens';
import { emailHintOf } from './email-hint';
import type { SlotLogin } from './login-records';
import type { LoginsContext } from './logins-context';
import { type ChatTokens, hasStatus, isInvalidGrant } from './revocations';

export type SlotTokens = ReturnType<typeof createSlotTokens>;

const REFRESH_SKEW_MS = 60_000;

export const loginOf = (tokens: ChatTokens, nowMs: number): SlotLogin => ({
  desktopClientId: tokens.desktop_client_id,
  accessToken: tokens.access_token,
  accessExpiresAt: nowMs + tokens.expires_in * 1_000,
  refreshToken: tokens.refresh_token,
  refreshExpiresAt: nowMs + tokens.refresh_expires_in * 1_000,
});

export function createSlotTokens({
  api,
  book,
  revocations,
  installId,
  changed,
  isStopped,
  now,
  log,
}: Pick<LoginsContext, 'api' | 'book' | 'revocations' | 'installId' | 'changed' | 'isStopped' | 'now' | 'log'>) {
  const rotations = new Map<string, Promise<string | null>>();

  /** The account stays listed with its chats, and the user can sign in again. */
  function markEnded(slot: string) {
    book.setLogin(slot, null);
    const entry = book.extra(slot);
    if (!entry || entry.ended) return;
    entry.ended = true;
    book.saveRecord(slot);
    book.persistIndex();
    changed();
    log.warn('login akun tambahan berakhir; token dihapus, data tetap', { account: book.nameOf(slot) });
  }

  async function rotate(slot: string): Promise<string | null> {
    const login = book.login(slot);
    // An answer that came after the end of the process would be lost, and the login with it.
    if (!login || book.busySlots.has(slot) || isStopped()) return null;
    const result = await api.refreshChat(login.refreshToken, installId());
    const entry = book.extra(slot);
    if (!entry || book.login(slot) !== login) {
      if (result.ok) revocations.revokeDetached(result.data);
      return null;
    }
    if (isInvalidGrant(result)) markEnded(slot);
    if (!result.ok) {
      log.info('refresh login akun tambahan gagal', { account: book.nameOf(slot), ...describeFailure(result) });
      return null;
    }
    const { scope, account, desktop_client_id, access_token } = result.data;
    if (scope !== 'chat' || account.id !== entry.account.id || desktop_client_id !== login.desktopClientId) {
      log.error('refresh login akun tambahan menjawab cakupan/login lain; login dikeluarkan');
      revocations.revokeDetached(result.data);
      markEnded(slot);
      return null;
    }
    const emailHint = emailHintOf(account.email) ?? entry.account.emailHint;
    const isHintNew = emailHint !== entry.account.emailHint;
    entry.account = { id: account.id, emailHint };
    book.setLogin(slot, loginOf(result.data, now()));
    book.saveRecord(slot);
    if (isHintNew) book.persistIndex();
    return access_token;
  }

  function refreshSlot(slot: string): Promise<string | null> {
    const running = rotations.get(slot);
    if (running) return running;
    const rotation = rotate(slot).finally(() => {
      rotations.delete(slot);
      changed();
    });
    rotations.set(slot, rotation);
    return rotation;
  }

  async function slotToken(slot: string): Promise<string | null> {
    const login = book.login(slot);
    if (!login) return null;
    return login.accessExpiresAt - now() > REFRESH_SKEW_MS ? login.accessToken : refreshSlot(slot);
  }

  return Object.freeze({
    slotToken,
    refreshSlot,
    /** Once the running rotation has written its token. */
    settled: async (slot: string) => void (await rotations.get(slot)),
    allSettled: async () => void (await Promise.all(rotations.values())),
    /** Null without a login. A call that is refused with 401 is made once more, with a new token. */
    async withSlotAuth<Data>(slot: string, call: (token: string) => Promise<ApiResult<Data>>) {
      const token = await slotToken(slot);
      const first = token && (await call(token));
      if (!first || !hasStatus(first, 401)) return first || null;
      const known = book.login(slot)?.accessToken;
      const next = known !== token ? known : await refreshSlot(slot);
      return next ? call(next) : null;
    },
  });
}
