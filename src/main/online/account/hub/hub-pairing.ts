// Pairs the hub through the account, so that nobody has to type a pairing code.
import { jitter, stepAt } from '../../../base/timing/retry-steps';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { HubClient } from '../../hub/contract';
import type { AccountContext } from '../account-context';
import { DEFAULT_ACCOUNT_TIMING as TIMING } from '../account-timing';
import type { SessionKeeper } from '../session/session-keeper';
import { type AccountSession, isSameLogin } from '../session/session-record';
import { describeFailure, type Tokens } from '../session/tokens';

/**
 * The hub's own status decides whether pairing is needed, and the account API supplies the code
 * for it. The session is compared again after each wait, because the login may have changed
 * meanwhile.
 */
export type HubPairingDeps = {
  hub: () => Pick<HubClient, 'status' | 'pairAccount' | 'unpair'>;
  sessions: SessionKeeper;
  tokens: Pick<Tokens, 'withAuth'>;
  /** Something else must be settled first; whoever settles it asks again. */
  isHeld: () => boolean;
};

export function createHubPairing(context: AccountContext, { hub, sessions, tokens, isHeld }: HubPairingDeps) {
  const { api, timers, random, error, log, publish, isStopped } = context;
  /** While it is set, nothing is tried. */
  const retry = createTimerSlot(timers);
  let isRunning = false;
  let failures = 0;

  function needsPairing(session: AccountSession) {
    const { connection, device } = hub().status();
    // A replaced connection is left alone even if the device belongs to another login; pairing
    // again would undo the replacement.
    if (session.profile.account.status !== 'active' || connection === 'replaced') return false;
    // A revoked device needs a new pairing even when it belongs to this very login.
    return connection === 'revoked' || !isSameLogin(device, session);
  }

  function ensurePairing(reason: string) {
    const session = sessions.get();
    // A call that fails one of these checks is dropped, not queued. A set retry timer also turns
    // callers away, so frequent calls cannot shorten the backoff.
    if (!session || isStopped() || isRunning || retry.isSet() || isHeld() || !needsPairing(session)) return;
    isRunning = true;
    log.info('hub dipasangkan lewat akun', { reason });
    void pair(session)
      .catch((err) => {
        log.error('pemasangan hub gagal', { err });
        backOff(null);
      })
      .finally(() => {
        // Has to be cleared before ensurePairing below, which would otherwise turn itself away.
        isRunning = false;
        publish();
        if (!sessions.isStill(session)) ensurePairing('login'); // the next login had to wait
      });
  }

  async function pair(login: AccountSession) {
    const asked = await tokens.withAuth(api.hubPairing);
    if (!sessions.isStill(login)) return;
    if (!asked.ok) {
      log.warn('kode pemasangan hub tidak didapat', describeFailure(asked));
      // For a suspended account or a missing session no retry is set: waiting alone would not
      // help, and a later call to ensurePairing can start at once.
      const isSuspended = asked.kind === 'http' && asked.status === 403 && asked.code === 'account_suspended';
      if (asked.kind !== 'no_session' && !isSuspended) backOff(asked.kind === 'http' ? asked.retryAfterMs : null);
      return;
    }
    const paired = await hub().pairAccount(asked.data.code);
    if (!sessions.isStill(login)) {
      if (paired.ok) await hub().unpair(); // the sign-out found no device yet
    } else if (paired.ok) {
      failures = 0;
      error.clear('secure_storage'); // of an earlier try
      log.info('hub terpasang lewat akun', { deviceId: paired.device.deviceId });
    } else {
      log.warn('hub menolak pemasangan', { reason: paired.error });
      // A storage failure is shown as an error and sets no timer; other refusals are tried again.
      if (paired.error === 'secure_storage') error.record('secure_storage');
      else backOff(null);
    }
  }

  function backOff(retryAfterMs: number | null) {
    const stepMs = jitter(stepAt(TIMING.pairRetryMs, failures++), random);
    // The server's wish can only lengthen the wait: a step of 8000 ms with a retryAfterMs of 30000
    // waits 30000, and with null it stays 8000.
    retry.set(Math.max(stepMs, retryAfterMs ?? 0), () => ensurePairing('retry'));
  }

  return Object.freeze({
    ensurePairing,
    reset() {
      retry.cancel();
      failures = 0;
    },
  });
}
