// Follows what the engine says of this device: whether it belongs to the account, and what waits to go out.
import { attemptAsync } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { EngineHost } from '../../engine/contract';
import { markEnrolled, markUsed } from '../data/markers';
import type { SlotState } from '../slot/slot-state';
import type { AccountCore } from './account-core';

/**
 * Counted from the start of one status read to the start of the next, since readAt is set before
 * the engine is called.
 */
const STATUS_REFRESH_GAP_MS = 1_000;
const WAL_QUARANTINED = 'wal_quarantined';

export type EngineStatus = ReturnType<typeof createEngineStatus>;
export type EngineStatusDeps = {
  core: AccountCore;
  state: Pick<SlotState, 'read' | 'patch'>;
  userData: string;
  /** Fills the list of conversations. */
  loadConversations: (host: EngineHost) => Promise<boolean>;
  /** It now is a device of the account, or no longer. */
  onEnrolled: () => void;
  onUnenrolled: () => void;
  timers: Timers;
  now: () => number;
  log: Logger;
};

/**
 * Three paths lead here: takeFirst for an engine's first answer, refreshStatus for later ones, and
 * becomeEnrolled, which enrolment and linking also call directly. They share the account's state
 * and the acknowledged engine, so the warning follows one rule whichever path finds it.
 */
export function createEngineStatus(deps: EngineStatusDeps) {
  const { core, state, loadConversations, timers, now, log } = deps;
  const timer = createTimerSlot(timers);
  // Lets the first refreshStatusSoon run without delay: minus infinity plus the gap is still minus
  // infinity, which is raised to 0.
  let readAt = Number.NEGATIVE_INFINITY;
  /** Of this engine the user has read the warning. */
  let acknowledged: EngineHost | null = null;

  // Compares engines by identity, so an acknowledgement silences the warning for that one engine
  // object, and the next engine may show it again. State is patched only on a change.
  function showWarning(host: EngineHost, { storage_warning }: EngineResult<'status.read'>) {
    const storageWarning = host !== acknowledged && storage_warning === WAL_QUARANTINED ? WAL_QUARANTINED : null;
    if (state.read().storageWarning !== storageWarning) state.patch({ storageWarning });
  }

  // A failed read and a list without this device both give null; enrolment goes on with an unknown
  // id rather than stopping.
  async function ownDeviceId(host: EngineHost) {
    const read = await host.call('devices.read', {});
    return read.ok ? (read.value.devices.find(({ is_self }) => is_self)?.device_id ?? null) : null;
  }

  /** `deviceId`: null when nobody has told it yet. */
  async function becomeEnrolled(host: EngineHost, deviceId: string | null, holdsAik: boolean) {
    // Asked before and after the device id is looked up, because the engine can be replaced or the
    // account ended during that wait. Without the second check, an old engine's answer would mark
    // the account as enrolled.
    const isOver = () => !core.runs(host) || core.isEnded;
    if (isOver()) return;
    const id = deviceId ?? (await ownDeviceId(host));
    if (isOver()) return;
    markEnrolled(core.folder, log);
    markUsed(deps.userData, log);
    deps.onEnrolled();
    // The phase turns ready before the conversations load, so a failed load leaves the device
    // enrolled. Any link still shown is cleared here.
    state.patch({ phase: 'ready', deviceId: id, reason: null, sessionEnded: null, link: null, holdsAik });
    await loadConversations(host);
  }

  async function refreshStatus() {
    const { host } = core;
    if (!host || core.isCancelled) return;
    // Set before the call, so a read that fails also counts towards the gap.
    readAt = now();
    const read = await host.call('status.read', {});
    if (!read.ok || !core.runs(host)) return;
    const { outbox, enrolled, holds_aik: holdsAik } = read.value;
    state.patch({ outbox });
    showWarning(host, read.value);
    // Read once after the answer has come, so the branches below judge the phase of now, not that
    // of before the call. At most one of them applies to an answer.
    const { phase } = state.read();
    if (phase === 'ready' && enrolled && state.read().holdsAik !== holdsAik) state.patch({ holdsAik });
    // Null makes becomeEnrolled ask the engine for the device id.
    if (phase === 'needs_enroll' && enrolled) await becomeEnrolled(host, null, holdsAik);
    if (phase === 'ready' && !enrolled) {
      deps.onUnenrolled();
      state.patch({ phase: 'needs_enroll', deviceId: null, holdsAik: null });
    }
  }

  return Object.freeze({
    refreshStatus,
    /** However often it is asked, once a second at most. */
    refreshStatusSoon() {
      // A request made while the timer is set is dropped, as the read already planned will cover
      // it.
      if (timer.isSet() || core.isCancelled) return;
      // With readAt 5000 and now 5300 the wait is 700 ms; at 7000 it is 0. If the clock was set
      // back to 2000, the sum gives 4000, and the outer minimum holds it to 1000.
      const waitMs = Math.min(STATUS_REFRESH_GAP_MS, Math.max(0, readAt + STATUS_REFRESH_GAP_MS - now()));
      timer.set(waitMs, () =>
        attemptAsync(refreshStatus, (error) =>
          log.debug('status engine HV Chat gagal dibaca', { err: errName(error) }),
        ),
      );
    },
    becomeEnrolled,
    /** The first status of an engine. */
    takeFirst(host: EngineHost, status: EngineResult<'status.read'>) {
      if (status.enrolled) markEnrolled(core.folder, log);
      showWarning(host, status);
      if (status.storage_warning === WAL_QUARANTINED) {
        const details = { kelas: WAL_QUARANTINED };
        log.warn('HV Chat: berkas -wal asing dikarantina engine sebelum basis data dibuka', details);
      }
    },
    acknowledgeWarning() {
      // Remembers the present engine even when no warning is shown, so one that it reports later
      // stays hidden too.
      acknowledged = core.host;
      if (state.read().storageWarning !== null) state.patch({ storageWarning: null });
    },
    stop: timer.cancel,
  });
}
