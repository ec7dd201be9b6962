// What the user changes about the lock: its secret, the protected services, and whether biometrics open it. Each change
// asks again after every wait whether the application has locked meanwhile.
import { attempt } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { LockChangeResult } from '../../../shared/privacy/lock-status';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { t } from '../../base/texts/texts';
import type { BiometricPrompts } from './biometric/biometric-prompts';
import type { LockService, NewSecret } from './contract';
import { type LockFile, NO_FAILURES } from './lock-file';
import type { MissingSecret } from './missing-secret';
import { OK, refusal, type SecretCheck } from './secret-check';
import { checkSecretStrength, createSecretRecord, pinLengthOf, STRENGTH_KEYS } from './secret-record';
import type { ServiceLocks } from './service-locks';
import type { Throttle } from './throttle';

export type LockChangesDeps = {
  isLocked: () => boolean;
  file: Pick<LockFile, 'hasSecret' | 'isReadOnly' | 'commit'>;
  settings: Pick<SettingsService, 'update'>;
  secretCheck: SecretCheck;
  throttle: Pick<Throttle, 'dropDeadline'>;
  missingSecret: Pick<MissingSecret, 'settle'>;
  serviceLocks: Pick<ServiceLocks, 'exists' | 'isProtected' | 'protect' | 'unprotect'>;
  biometrics: Pick<BiometricPrompts, 'refreshBiometric' | 'forgetFailures'>;
  notify: () => void;
  lang: () => Lang;
  log: Logger;
};
export type LockChanges = Pick<LockService, 'configure' | 'disable' | 'setServiceLocked' | 'setBiometric'> & {
  /** Without asking for it. */
  dropSecret(): Promise<void>;
};

export function createLockChanges(deps: LockChangesDeps): LockChanges {
  const { isLocked, file, settings, throttle, missingSecret, serviceLocks, biometrics, notify, lang, log } = deps;
  const { inTurn, check } = deps.secretCheck;

  function needUnlocked() {
    if (isLocked()) throw new CoreError('locked', t(lang(), 'err.locked'));
  }
  const storageError = () => new CoreError('storage_failed', t(lang(), 'err.lockStorage'));

  async function checkCurrent(secret: string | null) {
    const verdict = await check(secret, 'wrong_current');
    if (verdict.ok) notify(); // the failures are forgotten, whatever becomes of the change
    needUnlocked();
    return verdict;
  }

  async function checkBeforeChange(secret: string): Promise<LockChangeResult> {
    const verdict = await checkCurrent(secret);
    if (verdict.ok) return OK;
    return verdict.reason === 'throttled'
      ? { ok: false, reason: 'throttled', message: t(lang(), 'lock.throttled') }
      : { ok: false, reason: 'wrong_current', message: t(lang(), 'lock.wrongCurrent') };
  }

  async function configure({ method, secret, currentSecret = '' }: NewSecret): Promise<LockChangeResult> {
    needUnlocked();
    if (file.isReadOnly()) throw storageError();
    const allowed = file.hasSecret() ? await checkBeforeChange(currentSecret) : OK;
    if (!allowed.ok) return allowed;
    const weakness = checkSecretStrength(method, secret);
    if (weakness) return { ok: false, reason: 'weak', message: t(lang(), STRENGTH_KEYS[weakness]) };

    const record = await createSecretRecord(method, secret);
    needUnlocked();
    const pinLength = pinLengthOf(method, secret);
    if (!file.commit({ ...record, ...NO_FAILURES, lockedAt: null, pinLength })) throw storageError();
    throttle.dropDeadline();
    missingSecret.settle();
    log.info('kunci aplikasi diatur', { method });
    notify();
    void biometrics.refreshBiometric();
    return OK;
  }

  function dropSecret() {
    if (file.hasSecret()) {
      const noSecret = { method: null, salt: null, hash: null, pinLength: null };
      if (!file.commit({ ...noSecret, ...NO_FAILURES, lockedAt: null, privacyHoldAt: null })) throw storageError();
      biometrics.forgetFailures();
      attempt(
        () => settings.update({ lock: { services: [], biometric: false } }),
        (err) => log.warn('daftar kunci layanan gagal dikosongkan', { err }),
      );
      log.info('kunci aplikasi dimatikan');
    }
    missingSecret.settle();
    notify();
  }

  async function disable(currentSecret: string): Promise<LockChangeResult> {
    needUnlocked();
    if (file.hasSecret()) {
      const allowed = await checkBeforeChange(currentSecret);
      if (!allowed.ok) return allowed;
    }
    dropSecret();
    return OK;
  }

  async function setServiceLocked(id: string, isWanted: boolean, currentSecret: string | null) {
    needUnlocked();
    if (!serviceLocks.exists(id)) return refusal('unknown_service');
    if (!file.hasSecret()) return refusal('not_configured');
    if (isWanted) serviceLocks.protect(id);
    else if (serviceLocks.isProtected(id)) {
      const verdict = await checkCurrent(currentSecret);
      if (!verdict.ok) return verdict;
      biometrics.forgetFailures();
      serviceLocks.unprotect(id);
    }
    notify();
    return OK;
  }

  async function setBiometric(isEnabled: boolean, currentSecret: string | null) {
    needUnlocked();
    if (isEnabled) {
      const verdict = file.hasSecret() ? await checkCurrent(currentSecret) : refusal('not_configured');
      if (!verdict.ok) return verdict;
      const { available, kind } = await biometrics.refreshBiometric();
      if (!available) return refusal('biometric_unavailable');
      needUnlocked();
      log.info('buka dengan biometrik dinyalakan', { kind });
    }
    biometrics.forgetFailures();
    settings.update({ lock: { biometric: isEnabled } });
    notify();
    return OK;
  }

  return Object.freeze({
    configure: (next) => inTurn(() => configure(next)),
    disable: (secret) => inTurn(() => disable(secret)),
    dropSecret: () => inTurn(async () => dropSecret()),
    setServiceLocked: (id, isWanted, secret) => inTurn(() => setServiceLocked(id, isWanted, secret)),
    setBiometric: (isEnabled, secret) => inTurn(() => setBiometric(isEnabled, secret)),
  } satisfies LockChanges);
}
