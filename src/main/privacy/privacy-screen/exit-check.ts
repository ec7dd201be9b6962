// Asks the app lock whether whoever wants to leave the privacy screen may do so.
import type { PrivacyExitAuth, PrivacyExitRefusal } from '../../../shared/privacy/privacy-screen-status';
import type { LockService } from '../lock/contract';

/** Null: they may. A right secret also unlocks the application, and a wrong one counts toward its pause. */
export async function checkExit(
  auth: PrivacyExitAuth | null,
  lock: Pick<LockService, 'unlock' | 'unlockWithBiometric'>,
): Promise<PrivacyExitRefusal | null> {
  if (auth === null) return { ok: false, reason: 'auth_required', retryAt: null };
  if (auth.method === 'pin') {
    const result = await lock.unlock(auth.secret);
    if (result.ok || result.reason === 'not_configured') return null;
    return { ok: false, reason: result.reason === 'throttled' ? 'throttled' : 'wrong', retryAt: result.retryAt };
  }
  const result = await lock.unlockWithBiometric({ kind: 'app' });
  if (result.ok) return null;
  const wasAsked = result.reason === 'failed' || result.reason === 'canceled';
  return { ok: false, reason: wasAsked ? 'biometric_failed' : 'biometric_unavailable', retryAt: null };
}
