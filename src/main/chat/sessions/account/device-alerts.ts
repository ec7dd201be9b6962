// Tells the user of each device that joins the account, and the engine once the user has had time to see it.
import type { HvChatDeviceView } from '../../../../shared/chat/chat-records';
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { AccountCore } from './account-core';

const HELD_DEVICES_MAX = 32;
/**
 * How many shown ids are remembered to recognise a repeat. Once an id has dropped out, a further
 * report of it counts as a new device.
 */
const SHOWN_DEVICES_MAX = 64;
const ACK_ADDED_MAX_IDS = 64;
const ACK_SHOWN_DELAY_MS = 1_000;
const ACK_RETRY_BASE_MS = 2_000;
const ACK_RETRY_MAX_MS = 60_000;

export type DeviceAlerts = ReturnType<typeof createDeviceAlerts>;
export type DeviceAlertsDeps = {
  core: AccountCore;
  deliver: (event: HvChatEvent) => void;
  /** The page can take it, and nothing covers the window. */
  canShow: () => boolean;
  windowFocused: () => boolean;
  timers: Timers;
  log: Logger;
};

export function createDeviceAlerts({ core, deliver, canShow, windowFocused, timers, log }: DeviceAlertsDeps) {
  const seenTimer = createTimerSlot(timers);
  const retryTimer = createTimerSlot(timers);
  let held: Array<{ devices: HvChatDeviceView[]; added: HvChatDeviceView }> = [];
  let shown: string[] = [];
  // Shown, but the user has not yet had the second to look. From here an id moves to due, and it
  // leaves due only when the engine has accepted or rejected it.
  const unseen = new Set<string>();
  const due = new Set<string>();
  let failures = 0;
  let isAcknowledging = false;

  const isVisible = () => canShow() && windowFocused();

  function arm() {
    // May be called at any time: it does nothing while a wait is running, when there is nothing to
    // see, or when the window is not visible.
    if (unseen.size === 0 || seenTimer.isSet() || !isVisible()) return;
    seenTimer.set(ACK_SHOWN_DELAY_MS, () => {
      // Visibility is looked at again when the second is over. If it is gone, the ids stay unseen
      // and the next arm() begins a new wait.
      if (core.isCancelled || !isVisible()) return;
      for (const id of unseen) due.add(id);
      unseen.clear();
      acknowledgeNow();
    });
  }

  function acknowledgeNow() {
    // An attempt made now takes the place of the waiting retry. If a call is still running,
    // acknowledge() returns at once, and the follow-up or retry after that call's answer also
    // takes the ids added meanwhile.
    retryTimer.cancel();
    acknowledge().catch(() => log.debug('ack peringatan perangkat HV Chat gagal'));
  }

  async function acknowledge(): Promise<void> {
    if (isAcknowledging || due.size === 0 || core.isCancelled || !core.host) return;
    const ids = [...due].slice(0, ACK_ADDED_MAX_IDS);
    isAcknowledging = true;
    const answer = await core.host.call('devices.ackAdded', { ids }).finally(() => {
      isAcknowledging = false;
    });
    if (core.isCancelled) return;
    // A refusal of the arguments would come again for the same ids, so they are dropped like
    // accepted ones. Otherwise they would block all later ids.
    if (answer.ok || answer.error === 'invalid_argument') {
      if (!answer.ok) log.warn('ack peringatan perangkat HV Chat ditolak engine', { error: answer.error });
      for (const id of ids) due.delete(id);
      failures = 0;
      // Goes on with the next batch until due is empty; ids that came in during the call are
      // included.
      return acknowledge();
    }
    if (failures === 0) log.info('ack peringatan perangkat HV Chat gagal; dicoba lagi', { error: answer.error });
    // The waits are 2, 4, 8, 16 and 32 s, then 60 s each time. The bound on the exponent keeps the
    // power small however long the engine keeps failing.
    const delayMs = Math.min(ACK_RETRY_MAX_MS, ACK_RETRY_BASE_MS * 2 ** Math.min(failures, 8));
    failures++;
    if (!retryTimer.isSet()) retryTimer.set(delayMs, acknowledgeNow);
  }

  function show(devices: HvChatDeviceView[], added?: HvChatDeviceView) {
    deliver({ type: 'devices', devices, ...(added && { added }) });
    if (!added) return;
    const id = added.device_id;
    if (!shown.includes(id)) shown = [...shown, id].slice(-SHOWN_DEVICES_MAX);
    unseen.add(id);
    // Each new device starts the second anew, so the latest one also gets its full time. Earlier
    // unseen ones wait along with it.
    seenTimer.cancel();
    arm();
  }

  function hold(devices: HvChatDeviceView[], added: HvChatDeviceView) {
    // A device reported again while held replaces its older entry and moves to the end, so it is
    // not told twice later.
    held = held.filter((other) => other.added.device_id !== added.device_id);
    if (held.length >= HELD_DEVICES_MAX) {
      const details = { max: HELD_DEVICES_MAX };
      log.warn('peringatan perangkat baru HV Chat melewati batas tahanan; yang paling awal tetap', details);
      // Shortening the array drops its newest entry. With 32 held, 31 stay and the new device
      // becomes the 32nd.
      held.length = HELD_DEVICES_MAX - 1;
    }
    held.push({ devices, added });
  }

  return Object.freeze({
    /** The engine repeats a new device until it was told that the user has seen it. */
    take(devices: HvChatDeviceView[], reported: HvChatDeviceView | undefined) {
      const isRepeat = reported !== undefined && shown.includes(reported.device_id);
      // A repeat that the user may not have seen yet only needs the wait to be running. One
      // already seen means that the engine still lacks the acknowledgement, so it is sent again at
      // once.
      if (isRepeat && unseen.has(reported.device_id)) arm();
      else if (isRepeat) {
        due.add(reported.device_id);
        acknowledgeNow();
      }
      // A repeat still brings the current device list to the page, but without a new alert.
      const added = isRepeat ? undefined : reported;
      if (canShow()) show(devices, added);
      else if (added) hold(devices, added);
    },
    deliverHeld() {
      if (!canShow()) return;
      for (const { devices, added } of held.splice(0)) show(devices, added);
    },
    /** The window was focused, or uncovered. */
    arm,
    stopTimers() {
      seenTimer.cancel();
      retryTimer.cancel();
    },
  });
}
