// What the page shows during a switch from one service to another.
import type { SwitchMotion } from './switch-plan';

export type SwitchPhase =
  /** A picture of the old page is being taken. */
  | 'prepare'
  /** The old picture goes. */
  | 'leave'
  /** The new page has nothing to show yet. */
  | 'wait'
  /** The new picture comes. */
  | 'enter'
  /** The new page itself is being put in the place of its picture. */
  | 'settle';

export type SwitchView = Readonly<{
  phase: SwitchPhase | 'idle';
  seq: number;
  /** Grows with each new target of the same switch. */
  targetSeq: number;
  from: string | null;
  to: string | null;
  fromSrc: string | null;
  toSrc: string | null;
  /** The target before, when it changed while its picture was coming in. */
  prevToSrc: string | null;
  prevTargetSeq: number;
  /** The old picture is already blurred, by a dialog. */
  startBlurred: boolean;
  motion: SwitchMotion;
  kind: 'keyboard' | 'pointer';
  card: 'hidden' | 'shown' | 'leaving';
  slow: boolean;
  leaveMs: number;
  enterMs: number;
}>;

/** In milliseconds. Whoever switches with the keyboard switches often, so there everything is shorter. */
export const SWITCH_TIMING = Object.freeze({
  snapshotWaitMs: 180,
  kbSnapshotWaitMs: 110,
  /** For the old picture to be decoded, and again to be on screen. */
  paintWaitMs: 150,
  leaveMs: 110,
  /** Preparing longer than this is taken off the way out. */
  prepareBudgetMs: 30,
  leaveMinMs: 60,
  enterMs: 140,
  kbLeaveMs: 60,
  kbEnterMs: 90,
  reducedEnterMs: 90,
  /** Until the loading card comes, counted from the way out. */
  spinnerDelayMs: 400,
  spinnerOutMs: 140,
  slowMs: 8_000,
  /** Some pages are painted long before they say that they are loaded, so their picture is tried. */
  paintProbeAfterMs: 2_500,
  paintProbeEveryMs: 1_000,
  /** Below the core's own limit for holding a page back. */
  hardCapMs: 30_000,
  targetSnapWaitMs: 1_500,
  /** Extra time for a fresh picture of a page that was ready all along. */
  warmSnapGraceMs: 120,
  settleMs: 90,
  overlayWaitMaxMs: 15_000,
});

export const IDLE_SWITCH: SwitchView = Object.freeze({
  phase: 'idle',
  seq: 0,
  targetSeq: 0,
  from: null,
  to: null,
  fromSrc: null,
  toSrc: null,
  prevToSrc: null,
  prevTargetSeq: 0,
  startBlurred: false,
  motion: 'full',
  kind: 'pointer',
  card: 'hidden',
  slow: false,
  leaveMs: SWITCH_TIMING.leaveMs,
  enterMs: SWITCH_TIMING.enterMs,
});
