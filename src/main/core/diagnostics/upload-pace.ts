// Decides when anonymous events go to the vendor: rarely, and ever more rarely while nobody answers.
import { TELEMETRY_LIMITS } from '../../../shared/app/telemetry-contract';
import type { UploadOutcome } from './telemetry-upload';

const MINUTE_MS = 60_000;
const GAP_MS = 5 * MINUTE_MS;
const SILENCE_MS = [5, 15, 30, 60].map((minutes) => minutes * MINUTE_MS);
const { uploadIntervalMs } = TELEMETRY_LIMITS;

export type PaceFacts = {
  /** Between attempts when little is waiting. Tests shorten it, and every pause with it. */
  intervalMs: number;
  /** Attempts in a row that nobody answered. */
  failures: number;
  /** From 0 to 1, so that many computers do not come back at once. */
  random: number;
};
export type AfterUpload = {
  /** The events have arrived, or never will. */
  isBatchDone: boolean;
  /** Null: nothing forbids another attempt. */
  pauseMs: number | null;
  failures: number;
};

export function decideAfterUpload(outcome: UploadOutcome, { intervalMs, failures, random }: PaceFacts): AfterUpload {
  const shortened = (ms: number) => Math.max(1_000, Math.round(ms * Math.min(1, intervalMs / uploadIntervalMs)));
  const gapMs = shortened(GAP_MS);
  switch (outcome.kind) {
    case 'accepted':
      return { isBatchDone: true, pauseMs: gapMs, failures: 0 };
    case 'rejected':
      return { isBatchDone: true, pauseMs: gapMs, failures };
    case 'signed_out':
      return { isBatchDone: false, pauseMs: null, failures };
    case 'unauthorized':
      return { isBatchDone: false, pauseMs: gapMs, failures };
    case 'rate_limited':
      return { isBatchDone: false, pauseMs: Math.max(outcome.retryAfterMs ?? 0, intervalMs), failures };
    case 'unavailable': {
      const silenceMs = SILENCE_MS[Math.min(failures, SILENCE_MS.length - 1)]! * (0.8 + 0.4 * random);
      return {
        isBatchDone: false,
        pauseMs: Math.max(outcome.retryAfterMs ?? 0, shortened(silenceMs)),
        failures: failures + 1,
      };
    }
  }
}

/** One to three minutes: a start is busy enough. */
export const firstUploadMs = ({ intervalMs, random }: Pick<PaceFacts, 'intervalMs' | 'random'>): number =>
  Math.min(intervalMs, Math.round((1 + 2 * random) * MINUTE_MS));

export type IntervalDeps = {
  environment: Readonly<Record<string, string | undefined>>;
  /** Never in a release. */
  isTest: boolean;
};

export function resolveUploadInterval({ environment, isTest }: IntervalDeps): number {
  const text = environment['HV_TEST_TELEMETRY_FLUSH_MS'] ?? '';
  const wantedMs = isTest && /^\d{4,6}$/.test(text) ? Number(text) : 0;
  return wantedMs >= 1_000 && wantedMs <= uploadIntervalMs ? wantedMs : uploadIntervalMs;
}
