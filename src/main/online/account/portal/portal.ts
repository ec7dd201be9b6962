// Opens the portal in the person's browser, signed in where that is allowed.
import { attempt } from '../../../../shared/base/attempt';
import { CoreError } from '../../../../shared/base/core-error';
import { isWebHandoffTarget, type PortalTarget } from '../../../../shared/online/account-contract';
import type { MissingPassword } from '../../../../shared/online/account-state';
import type { TeamHandoffBody } from '../../../../shared/sharing/team-dashboard';
import type { SettingsService } from '../../../base/settings/settings-service';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { LockService } from '../../../privacy/lock/contract';
import type { AccountContext } from '../account-context';
import type { SessionKeeper } from '../session/session-keeper';
import { type AuthResult, describeFailure, type Tokens } from '../session/tokens';
import { isHandoffUrl, portalUrl } from './portal-addresses';

/**
 * openPortal chooses between a signed-in address and the plain page, then opens it itself;
 * webHandoffTeam only returns an address. Both accept a signed-in address only if it passes
 * isOurs. The lock is fetched through a function at each use, so its present state counts.
 */
export type PortalDeps = {
  appOrigin: string;
  sessions: SessionKeeper;
  tokens: Pick<Tokens, 'withAuth'>;
  settings: Pick<SettingsService, 'get'>;
  lock: () => Pick<LockService, 'status' | 'unlock'>;
  openBrowser: (address: string) => Promise<boolean>;
};

/** A question on the screen waits for the answer. */
const PASSWORD_ANSWER_MS = 3_000;

/** The dashboard shows what the lock hides, so it opens signed in only for somebody who knows the PIN. */
export function isPortalGuarded({ lock, settings }: Pick<PortalDeps, 'lock' | 'settings'>): boolean {
  // If the lock or the settings cannot be read, the fallback is true: the portal then counts as
  // guarded.
  return attempt(
    () => {
      const { configured, protectedServices } = lock().status();
      const { app, services } = settings.get().lock;
      // An empty protectedServices is taken as it is; only null or undefined falls back to the
      // services in the settings. Without a configured PIN nothing is guarded.
      return configured && (app || (protectedServices ?? services).length > 0);
    },
    () => true,
  );
}

export function createPortal({ api, text, log, timers }: AccountContext, deps: PortalDeps) {
  const { appOrigin, sessions, tokens, lock, openBrowser } = deps;

  // True allows the signed-in address and false leads to the plain one. A rejected PIN throws
  // instead, so a typing mistake does not quietly open the portal signed out.
  async function mayHandOff(pin: string | null | undefined) {
    if (!isPortalGuarded(deps)) return true;
    if (!pin) return false;
    const result = await lock().unlock(pin, undefined);
    // The PIN may have been removed since the check above; then there is nothing left to prove.
    if (result.ok || result.reason === 'not_configured') return true;
    log.warn('PIN untuk dasbor ditolak', { reason: result.reason });
    throw new CoreError('forbidden', text(result.reason === 'throttled' ? 'portalPinThrottled' : 'portalPinWrong'));
  }

  function isOurs(address: string) {
    const isAccepted = isHandoffUrl(address, appOrigin);
    if (!isAccepted) log.error('alamat masuk otomatis berada di luar origin dasbor');
    return isAccepted;
  }

  async function addressOf(target: PortalTarget, pin: string | null | undefined): Promise<string> {
    const plain = portalUrl(appOrigin, target);
    // The order matters: the PIN is tried only when there is a session and the target can be
    // opened signed in. For other pages a wrong PIN is never looked at and cannot cause an error.
    if (!sessions.get() || !isWebHandoffTarget(target) || !(await mayHandOff(pin))) return plain;
    const result = await tokens.withAuth((token) => api.webHandoff(token, target));
    // A signed-in address that fails the check is logged and given up for the plain page.
    if (result.ok) return isOurs(result.data.url) ? result.data.url : plain;
    // Offline the plain page would not load either, so the person is told here and no browser
    // opens.
    if (result.kind === 'network') throw new CoreError('invalid_argument', text('offline'));
    log.warn('dasbor dibuka tanpa masuk otomatis', describeFailure(result));
    return plain;
  }

  // Turns each kind of failure into the error to throw. Only an answer over HTTP has a status and
  // a code to look at, so the other kinds are settled first.
  function teamRefusal(result: AuthResult<unknown> & { ok: false }): Error {
    if (result.kind === 'no_session') return new CoreError('forbidden', text('notSignedIn'));
    if (result.kind !== 'http') return new Error(text(result.kind === 'network' ? 'offline' : 'portalFailed'));
    const { status, code } = result;
    log.warn('dasbor tim ditolak', { status, errorCode: code });
    if (status === 400 || status === 422) return new CoreError('invalid_argument', text('teamInvalid'));
    if (status !== 403) return new Error(text(status === 429 ? 'rateLimited' : 'portalFailed'));
    const key =
      code === 'team_disabled' ? 'teamDisabled' : code === 'team_not_member' ? 'teamNotMember' : 'portalFailed';
    // The server's code travels along as apiCode, also when the text is the general one. A 403
    // with team_not_member gives the text teamNotMember and apiCode team_not_member; without a
    // code apiCode is forbidden.
    return Object.assign(new CoreError('forbidden', text(key)), { apiCode: code ?? 'forbidden' });
  }

  return Object.freeze({
    async openPortal(target: PortalTarget, options?: { pin?: string | null }) {
      const isOpened = await openBrowser(await addressOf(target, options?.pin));
      if (!isOpened) throw new CoreError('external_url', text('portalFailed'));
    },
    /** Always asked anew: whoever has just set one in the browser must not be warned. */
    async missingPassword(): Promise<MissingPassword | null> {
      // No answer within 3000 ms gives null, the same as no warning.
      const me = await withTimeLimit(timers, PASSWORD_ANSWER_MS, tokens.withAuth(api.me), () => null);
      // Only an explicit false counts as a missing password; a failed request or an absent field
      // gives null.
      if (!me?.ok || me.data.has_password !== false) return null;
      return isPortalGuarded(deps) ? 'behind_lock' : 'settable';
    },
    /** The caller opens the address. */
    async webHandoffTeam(body: TeamHandoffBody) {
      const result = await tokens.withAuth((token) => api.webHandoffTeam(token, body));
      if (!result.ok) throw teamRefusal(result);
      // Unlike openPortal there is no plain page to fall back on, so a strange address is refused.
      if (!isOurs(result.data.url)) throw new CoreError('forbidden', text('portalFailed'));
      return { url: result.data.url, expiresAt: result.data.expires_at };
    },
  });
}
