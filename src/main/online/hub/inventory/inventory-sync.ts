// Keeps the hub's inventory up to date: a first change goes at once, those that follow it closely go together.
import type { InventoryFrame } from '../../../../shared/online/inventory';
import { createQuietLog, type QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import type { BuiltInventory } from './inventory-frame';

export type InventorySyncDeps = {
  build(): BuiltInventory;
  /** False when the link did not take the frame. */
  send(frame: InventoryFrame): boolean;
  log: Logger;
  timers: Timers;
  debounceMs: number;
};

type Maybe<Value> = Value | null | undefined;

export class InventorySync {
  readonly #deps: InventorySyncDeps;
  readonly #quietLog: QuietLog;
  #isEnabled = false;
  #lastSent: string | null = null;
  #lastSentAt = Number.NEGATIVE_INFINITY;
  #cancelPacing: CancelTimer | null = null;
  #cancelRetry: CancelTimer | null = null;

  constructor(deps: InventorySyncDeps) {
    this.#deps = deps;
    this.#quietLog = createQuietLog(deps.log, deps.timers.monotonicMs);
  }

  /** A new link knows nothing, so it gets the whole inventory. */
  connected(enabled: boolean): void {
    this.disconnected();
    this.#isEnabled = enabled;
    this.#send();
  }

  disconnected(): void {
    this.cancel();
    this.#isEnabled = false;
    this.#lastSent = null;
    this.#lastSentAt = Number.NEGATIVE_INFINITY;
  }

  /** Something in the inventory may have changed. */
  changed(): void {
    if (!this.#isEnabled || this.#cancelPacing || this.#cancelRetry) return;
    const { timers, debounceMs } = this.#deps;
    const waitMs = this.#lastSentAt + debounceMs - timers.monotonicMs();
    if (waitMs <= 0 || waitMs > debounceMs) this.#send();
    else this.#cancelPacing = timers.after(waitMs, () => this.flushNow());
  }

  /** For what must not wait, such as a right that was taken away. */
  flushNow(): void {
    this.#stopPacing();
    this.#send();
  }

  ack(
    accepted: Maybe<number>,
    rejected: readonly { index: number; reason: string }[],
    status?: Maybe<string>,
    retryAfterS?: Maybe<number>,
  ): void {
    const { log, timers } = this.#deps;
    if (status === 'rate_limited') {
      const delayMs = Math.max(1, retryAfterS ?? 1) * 1_000;
      this.cancel(); // a change that is waiting must keep to the hub's pause too
      this.#lastSent = null;
      this.#cancelRetry = timers.after(delayMs, () => {
        this.#cancelRetry = null;
        this.#send();
      });
      this.#quietLog.info('limited', 'inventory dibatasi hub; dikirim ulang nanti', { delayMs });
    } else if (rejected.length > 0) {
      const first = rejected.slice(0, 20).map(({ index, reason }) => ({ index, reason: reason.slice(0, 200) }));
      this.#quietLog.warn('rejected', 'hub menolak sebagian entri inventory', { accepted, rejected: first });
    } else {
      log.debug('inventory diterima hub', { accepted });
    }
  }

  cancel(): void {
    this.#stopPacing();
    this.#cancelRetry?.();
    this.#cancelRetry = null;
  }

  #stopPacing() {
    this.#cancelPacing?.();
    this.#cancelPacing = null;
  }

  #send() {
    if (!this.#isEnabled) return;
    const { build, send, log, timers } = this.#deps;
    try {
      const { frame, dropped } = build();
      const text = JSON.stringify(frame);
      if (text === this.#lastSent) return;
      if (dropped > 0) log.warn('inventory dipangkas agar muat batas frame', { dropped });
      if (!send(frame)) return;
      this.#lastSent = text;
      this.#lastSentAt = timers.monotonicMs();
      log.debug('inventory dikirim', { services: frame.services.length });
    } catch (error) {
      log.error('gagal menyusun inventory', { error });
    }
  }
}
