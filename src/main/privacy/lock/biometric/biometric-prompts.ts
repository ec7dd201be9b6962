// Asks for a face or a finger, one prompt at a time, until there were too many failures.
import { attemptAsync } from '../../../../shared/base/attempt';
import { BIOMETRIC_MAX_FAILURES } from '../../../../shared/privacy/lock-rules';
import type { BiometricAvailability, LockAttemptResult } from '../../../../shared/privacy/lock-status';
import type { Logger } from '../../../base/logging/log';
import { OK, refusal } from '../secret-check';
import type { BiometricVerifier } from './biometric-verifier';

const UNKNOWN: BiometricAvailability = { available: false, kind: null, reason: 'unknown' };

export type BiometricPromptsDeps = { verifier: BiometricVerifier; notify: () => void; log: Logger };
export type BiometricPrompts = ReturnType<typeof createBiometricPrompts>;

export function createBiometricPrompts({ verifier, notify, log }: BiometricPromptsDeps) {
  // Until the first refresh, status() reports biometrics as not available.
  let availability = UNKNOWN;
  let failures = 0;
  let isPrompting = false;
  const isPinRequired = () => failures >= BIOMETRIC_MAX_FAILURES;

  async function refreshBiometric(): Promise<BiometricAvailability> {
    const fresh = await attemptAsync(verifier.availability, (err) => {
      log.warn('ketersediaan biometrik tidak terbaca', { err });
      return UNKNOWN;
    });
    // The verifier may return a new object with the same content, so contents are compared, not
    // references. The new value is stored before notify(), so that a listener calling status()
    // reads it.
    const isNews = JSON.stringify(fresh) !== JSON.stringify(availability);
    availability = fresh;
    if (isNews) notify();
    return fresh;
  }

  async function ask(reasonText: string): Promise<LockAttemptResult> {
    if (!(await refreshBiometric()).available) return refusal('unavailable');
    const verdict = await verifier.verify(reasonText).catch((err) => {
      log.warn('verifikasi biometrik gagal dijalankan', { err });
      return { ok: false, reason: 'unavailable' } as const;
    });
    // A success leaves the failure count alone; it goes back to zero only through
    // forgetFailures().
    if (verdict.ok) return OK;
    // Cancelled or unavailable prompts are passed on without being counted.
    if (verdict.reason !== 'failed') return refusal(verdict.reason);
    // The count is raised inside this log call, and both notify() and the choice of refusal below
    // depend on it. With a limit of 3, the third failure already answers 'pin_required'.
    log.warn('biometrik tidak dikenali', { count: ++failures });
    notify();
    return refusal(isPinRequired() ? 'pin_required' : 'failed');
  }

  return Object.freeze({
    refreshBiometric,
    status: () => ({ ...availability, failures, pinRequired: isPinRequired() }),
    forgetFailures() {
      failures = 0;
    },
    async prompt(reasonText: string): Promise<LockAttemptResult> {
      if (isPinRequired()) return refusal('pin_required');
      if (isPrompting) return refusal('canceled');
      // Set before the first await, so a second call made meanwhile is refused as 'canceled'
      // instead of opening another prompt. The finally block releases it even when ask() throws.
      isPrompting = true;
      try {
        return await ask(reasonText);
      } finally {
        isPrompting = false;
      }
    },
  });
}
