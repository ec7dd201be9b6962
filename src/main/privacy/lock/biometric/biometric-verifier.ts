// Whether the system can recognise its user, and whether it does: Windows Hello, or Touch ID on macOS.
import type { App, Host, Window } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import type { BiometricAvailability, BiometricKind, BiometricReason } from '../../../../shared/privacy/lock-status';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { HelloHelper, HelloResult, HelloStatus } from './hello-helper';

export type BiometricVerdict = { ok: true } | { ok: false; reason: 'unavailable' | 'failed' | 'canceled' };
export type BiometricVerifier = {
  availability(): Promise<BiometricAvailability>;
  verify(reasonText: string): Promise<BiometricVerdict>;
};

export type BiometricDeps = {
  platform: App['platform'];
  hello: HelloHelper | null;
  touchId: Host['secrets']['touchId'];
  windowHandle: () => Window['nativeHandle'];
  focusWindow: () => void;
  timers: Pick<Timers, 'monotonicMs'>;
  log: Logger;
};

/**
 * Age up to which availability() repeats its last answer, 'unknown' included: at 29,999 ms it is
 * reused, at 30,000 ms the system is asked again.
 */
const cacheMs = 30_000;
const KINDS: Record<App['platform'], BiometricKind | null> = {
  win32: 'windows_hello',
  darwin: 'touch_id',
  linux: null,
};
const HELLO_REASONS: Record<HelloStatus, BiometricReason | null> = {
  available: null,
  device_not_present: 'no_hardware',
  not_configured: 'not_enrolled',
  disabled_by_policy: 'disabled_by_policy',
  device_busy: 'unknown',
  unsupported: 'unsupported_os',
  helper_missing: 'helper_missing',
  error: 'unknown',
};
/**
 * Results not listed here, apart from 'verified', become 'unavailable'. The distinction matters to
 * the prompts, which count only 'failed' towards requiring the PIN.
 */
const HELLO_REFUSALS: Partial<Record<HelloResult, 'canceled' | 'failed'>> = {
  canceled: 'canceled',
  device_busy: 'canceled',
  retries_exhausted: 'failed',
};

export function createBiometric(deps: BiometricDeps): BiometricVerifier {
  const { platform, hello, touchId, windowHandle, focusWindow, timers, log } = deps;
  let cached: { at: number; value: BiometricAvailability } | null = null;

  async function findObstacle(): Promise<BiometricReason | null> {
    if (platform === 'linux') return 'unsupported_os';
    if (platform === 'win32') return hello ? HELLO_REASONS[await hello.check()] : 'helper_missing';
    if (!touchId) return 'helper_missing';
    // A getter that throws is logged and then treated like false. Touch ID gives no finer reason,
    // so both end as 'not_enrolled'.
    const canPrompt = attempt(
      () => touchId.isAvailable,
      (err) => log.warn('canPromptTouchID gagal', { err }),
    );
    return canPrompt ? null : 'not_enrolled';
  }

  // Does not reject: an error while looking becomes the reason 'unknown'. It ignores the cache but
  // renews it, so availability() profits from a probe made by verify().
  async function probe(): Promise<BiometricAvailability> {
    const reason = await findObstacle().catch((err) => {
      log.warn('ketersediaan biometrik gagal dibaca', { err });
      return 'unknown' as const;
    });
    const value = Object.freeze({ available: reason === null, kind: KINDS[platform], reason });
    // Monotonic time keeps the age right when the system clock is changed.
    cached = { at: timers.monotonicMs(), value };
    return value;
  }

  return Object.freeze<BiometricVerifier>({
    availability: async () => (cached && timers.monotonicMs() - cached.at < cacheMs ? cached.value : probe()),

    async verify(reasonText) {
      // Asks afresh instead of using the cache, since the device may have changed within those 30
      // seconds.
      if (!(await probe()).available) return { ok: false, reason: 'unavailable' };
      // A window that cannot be focused does not stop the prompt.
      attempt(focusWindow, () => {});
      if (platform === 'darwin') {
        // A rejected call counts as 'failed', not as 'unavailable', and so adds to the failures in
        // the prompts.
        const answer = await touchId?.ask(reasonText).catch(() => 'failed');
        return answer === 'verified'
          ? { ok: true }
          : { ok: false, reason: answer === 'cancelled' ? 'canceled' : 'failed' };
      }
      const result = (await hello?.verify(reasonText, windowHandle())) ?? 'helper_missing';
      if (result === 'verified') return { ok: true };
      const reason = HELLO_REFUSALS[result] ?? 'unavailable';
      // The probe had just said available and the program now says otherwise, so the stored answer
      // is discarded and the next availability() asks again. A cancel or a failed attempt says
      // nothing against the device and keeps it.
      if (reason === 'unavailable') cached = null;
      return { ok: false, reason };
    },
  });
}
