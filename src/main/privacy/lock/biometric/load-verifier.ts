// Chooses the biometrics of this computer.
import type { Host, Window } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import { type BiometricVerifier, createBiometric } from './biometric-verifier';
import { resolveHelloCommand } from './hello-command';
import { createHelloHelper } from './hello-helper';
import { createPlayedVerifier, parseBiometricTestOverride } from './played-verifier';

export type LoadVerifierDeps = {
  host: Pick<Host, 'app' | 'secrets'>;
  /** Only ever given in end-to-end tests. */
  testOverride: string | undefined;
  window: () => Window | null;
  showWindow: () => void;
  timers: Timers;
  log: Logger;
};

export function loadVerifier({
  host,
  testOverride,
  window,
  showWindow,
  timers,
  log,
}: LoadVerifierDeps): BiometricVerifier {
  const { platform } = host.app;
  const words = parseBiometricTestOverride(testOverride);
  if (words) {
    log.warn('UJI: biometrik tiruan aktif (HV_TEST_BIOMETRIC)');
    return createPlayedVerifier(words, platform === 'darwin' ? 'touch_id' : 'windows_hello');
  }
  return createBiometric({
    platform,
    hello:
      platform === 'win32' ? createHelloHelper({ command: () => resolveHelloCommand(host.app), timers, log }) : null,
    touchId: host.secrets.touchId,
    windowHandle: () => window()?.nativeHandle ?? null,
    focusWindow: showWindow,
    timers,
    log,
  });
}
