// Collects anonymous events and sends them in batches, as long as the user does not mind.

import {
  type DesktopTelemetryEvent,
  TELEMETRY_LIMITS,
  type TelemetryHeader,
  type TelemetryInput,
  toTelemetryEvent,
} from '../../../shared/app/telemetry-contract';
import { errName } from '../../../shared/base/error-name';
import type { Logger } from '../../base/logging/log';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import type { TelemetryQueue } from './telemetry-queue';
import type { UploadOutcome } from './telemetry-upload';
import { decideAfterUpload, firstUploadMs } from './upload-pace';

const FULL_BATCH_DELAY_MS = 2_000;
const UPLOAD_LIMIT_MS = 20_000;
const { uploadBatchMax } = TELEMETRY_LIMITS;

export type TelemetryDeps = {
  queue: TelemetryQueue;
  isOn: () => boolean;
  /** Until then all is kept. */
  mayUpload: () => boolean;
  telemetryCommon: () => TelemetryHeader;
  upload: (events: readonly DesktopTelemetryEvent[], signal: AbortSignal) => Promise<UploadOutcome>;
  intervalMs: number;
  onChanged: () => void;
  timers: Timers;
  /** The time of day. */
  now: () => number;
  random: () => number;
  log: Logger;
};

export function createTelemetry(deps: TelemetryDeps) {
  const { queue, isOn, mayUpload, telemetryCommon, upload, intervalMs, onChanged, timers, now, random, log } = deps;
  let isSending = false; // from `start` to `stop`
  let next: { at: number; cancel: CancelTimer } | null = null;
  let current: AbortController | null = null;
  let failures = 0;

  function schedule(delayMs: number) {
    const at = timers.monotonicMs() + delayMs;
    if (!isSending || (next && next.at <= at)) return;
    next?.cancel();
    const cancel = timers.after(delayMs, () => {
      next = null;
      if (!current) void uploadNext(); // a running one plans the next itself
    });
    next = { at, cancel };
  }

  async function uploadNext() {
    try {
      await sendOldest();
    } catch (err) {
      giveUpCurrent();
      log.warn('unggah telemetri gagal', { name: errName(err) });
    }
    const pauseMs = Math.max(0, (queue.notBefore ?? 0) - now());
    schedule(Math.max(pauseMs, queue.size >= uploadBatchMax ? FULL_BATCH_DELAY_MS : intervalMs));
  }

  async function sendOldest() {
    if (!isOn()) return queue.clear();
    queue.dropOld(now());
    if (queue.size === 0 || !mayUpload() || now() < (queue.notBefore ?? 0)) return;
    const batch = queue.peek(uploadBatchMax);
    const mine = new AbortController();
    current = mine;
    const endLimit = timers.after(UPLOAD_LIMIT_MS, () => mine.abort());
    const outcome = await upload(batch, mine.signal).finally(endLimit);
    if (current !== mine) return; // given up meanwhile: what it sent is no longer ours
    current = null;
    const {
      isBatchDone,
      pauseMs,
      failures: newFailures,
    } = decideAfterUpload(outcome, {
      intervalMs,
      failures,
      random: random(),
    });
    failures = newFailures;
    if (isBatchDone) queue.remove(batch);
    if (pauseMs !== null) queue.pauseUntil(now() + pauseMs);
    if (outcome.kind === 'accepted') {
      queue.noteUpload(new Date(now()).toISOString());
      if (outcome.dropped > 0) log.info('sebagian telemetri dibuang server (batas harian)', { count: outcome.dropped });
    }
    if (outcome.kind === 'rejected') {
      log.warn('batch telemetri ditolak server; dibuang', { status: outcome.status, count: batch.length });
    }
    onChanged();
  }

  function giveUpCurrent() {
    current?.abort();
    current = null;
  }

  return Object.freeze({
    /** Never throws: some callers are just handling an error. */
    record(input: TelemetryInput): void {
      try {
        if (!isOn()) return;
        const event = toTelemetryEvent(input, telemetryCommon());
        if (!event) {
          log.debug('event telemetri tidak sah dibuang', { kind: input.kind });
          return;
        }
        if (!queue.add(event, now())) return;
        onChanged();
        if (queue.size >= uploadBatchMax) schedule(FULL_BATCH_DELAY_MS);
      } catch (err) {
        log.warn('event telemetri gagal dicatat', { kind: input.kind, name: errName(err) });
      }
    },
    start(): void {
      isSending = true;
      if (!isOn()) queue.clear();
      // What an earlier run left may tell of a crash wave, so it does not wait for the usual time.
      schedule(queue.size > 0 ? firstUploadMs({ intervalMs, random: random() }) : intervalMs);
    },
    stop(): void {
      isSending = false;
      next?.cancel();
      giveUpCurrent();
      queue.flush();
    },
    /** For tests: whatever pause was asked for. */
    async uploadNow(): Promise<void> {
      queue.pauseUntil(0);
      if (!current) await uploadNext();
    },
    /** The user does not want any of it sent. */
    discard(): void {
      giveUpCurrent();
      queue.clear();
    },
    /** Also wipes the file. */
    wipe(): void {
      giveUpCurrent();
      queue.reset();
    },
  });
}
