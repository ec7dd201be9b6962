// What the page knows of one account's chat. Changes are pushed together, and only while somebody may see them.

import { errName } from '../../../../shared/base/error-name';
import { createEvent } from '../../../../shared/base/event';
import { type HvChatPhase, type HvChatState, hvChatStateOff } from '../../../../shared/chat/hvchat-state';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';

const CHANGED_MIN_GAP_MS = 100;
/** Elsewhere nobody can read what is unread, as on a computer that was removed: its count would stay for ever. */
const WITH_MESSAGES: readonly HvChatPhase[] = ['starting', 'ready'];

/** What outlives an account's chat; a click on a notification is kept elsewhere. */
type Lasting = 'available' | 'epoch' | 'beta' | 'betaRevoked' | 'pendingOpen';
export type StatePatch = Partial<Omit<HvChatState, 'epoch' | 'pendingOpen'>>;
export type SlotState = ReturnType<typeof createSlotState>;
export type SlotStateDeps = {
  isStarted: () => boolean;
  isGated: () => boolean;
  timers: Timers;
  log: Logger;
};

function offFields(): Omit<HvChatState, Lasting> {
  const { available: _a, epoch: _e, beta: _b, betaRevoked: _r, pendingOpen: _p, ...rest } = hvChatStateOff();
  return rest;
}

export function createSlotState({ isStarted, isGated, timers, log }: SlotStateDeps) {
  const onListenerError = (error: unknown) =>
    log.warn('pendengar keadaan HV Chat melempar error', { err: errName(error) });
  const changed = createEvent<HvChatState>(onListenerError);
  const counted = createEvent<void>(onListenerError);
  const timer = createTimerSlot(timers);
  let record = hvChatStateOff();
  let lastPushAt = Number.NEGATIVE_INFINITY;
  let lastPushed = '';

  function pushNow() {
    timer.cancel();
    if (!isStarted()) return;
    lastPushAt = timers.monotonicMs();
    counted.emit();
    if (isGated()) return;
    const text = JSON.stringify(record);
    if (text === lastPushed) return;
    lastPushed = text;
    changed.emit({ ...record });
  }

  function patch(fields: StatePatch) {
    const { phase, reason } = record;
    record = { ...record, ...fields };
    if (!WITH_MESSAGES.includes(record.phase)) record = { ...record, unread: 0, mentionUnread: 0 };
    if (record.phase !== phase || record.reason !== reason) {
      log.info('keadaan HV Chat', { phase: record.phase, reason: record.reason });
    }
    if (!isStarted() || timer.isSet()) return;
    const waitMs = Math.min(CHANGED_MIN_GAP_MS, lastPushAt + CHANGED_MIN_GAP_MS - timers.monotonicMs());
    // Node's timers may be a moment early.
    if (waitMs > 0) timer.set(waitMs + 1, pushNow);
    else pushNow();
  }

  return Object.freeze({
    read: () => record,
    patch,
    /** No chat runs. A wanted phase may say why. */
    patchOff: (phase: 'off' | 'no_access') => patch({ ...offFields(), phase }),
    /** The same at the end, when nobody is told any more. */
    resetSilently() {
      record = { ...record, ...offFields() };
    },
    /** The page must read its lists again; the next push tells it. */
    raiseEpoch() {
      record = { ...record, epoch: record.epoch + 1 };
    },
    pushNow,
    stopPushing: timer.cancel,
    onChange: changed.on,
    /** The numbers may have changed. The badge shows them also while nobody may read the rest. */
    onCount: counted.on,
    dropListeners() {
      changed.clear();
      counted.clear();
    },
  });
}
