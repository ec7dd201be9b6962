// Decides what a crash of the UI page leads to, and when a page that does not answer counts as hung.
import type { CancelTimer, Timers } from '../../../base/timing/timers';

const UI_CRASH_RELOAD_DELAYS_MS = [1_000, 4_000, 10_000]; // after the first, second and third crash in a row
const UI_CRASH_WINDOW_MS = 5 * 60_000;
const UI_HANG_DIALOG_MS = 10_000;

export type UiFailurePolicyDeps = {
  timers: Timers;
  onHang(): void;
  /** The page answers again after `onHang`. */
  onRecovered(): void;
};

export function createUiFailurePolicy({ timers, onHang, onRecovered }: UiFailurePolicyDeps) {
  let crashTimes: number[] = [];
  let cancelWait: CancelTimer | null = null;
  let isHung = false;
  let hangNumber = 0;

  function forgetHang() {
    cancelWait?.();
    cancelWait = null;
    isHung = false;
  }

  function noteSilence() {
    if (cancelWait || isHung) return;
    cancelWait = timers.after(UI_HANG_DIALOG_MS, () => {
      cancelWait = null;
      isHung = true;
      hangNumber++;
      onHang();
    });
  }

  return Object.freeze({
    /** How long to wait before the page is loaded again; null after too many crashes: ask the user. */
    noteCrash(): number | null {
      forgetHang();
      const now = timers.monotonicMs();
      crashTimes = [...crashTimes.filter((time) => now - time < UI_CRASH_WINDOW_MS), now];
      return UI_CRASH_RELOAD_DELAYS_MS[crashTimes.length - 1] ?? null;
    },
    noteSilence,
    noteAnswer() {
      const wasHung = isHung;
      forgetHang();
      if (wasHung) onRecovered();
    },
    /** The user gives the page more time. An answer that belongs to an earlier hang changes nothing. */
    keepWaiting(answeredHang: number) {
      if (!isHung || answeredHang !== hangNumber) return;
      isHung = false;
      noteSilence();
    },
    /** Crashes before this one keep counting. */
    forgetHang,
    reset() {
      crashTimes = [];
      forgetHang();
    },
    isHung: () => isHung,
    hangNumber: () => hangNumber,
  });
}
