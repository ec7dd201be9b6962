// Thins out the news of progress. The first and the last of each phase always pass.
import {
  isTransferPhaseActive,
  type TransferPhase,
  type TransferProgress,
} from '../../../shared/online/transfer-status';
import type { Timers } from '../../base/timing/timers';

const PROGRESS_MIN_MS = 250;

export function throttleProgress(timers: Pick<Timers, 'monotonicMs'>, tell: (event: TransferProgress) => void) {
  const passed = new Map<string, { phase: TransferPhase; atMs: number }>();

  return (event: TransferProgress) => {
    const { key, phase, bytesDone, bytesTotal } = event;
    const last = passed.get(key);
    const atMs = timers.monotonicMs();
    if (last?.phase === phase && atMs - last.atMs < PROGRESS_MIN_MS && bytesDone < bytesTotal) return;
    if (isTransferPhaseActive(phase) && bytesDone < bytesTotal) passed.set(key, { phase, atMs });
    else passed.delete(key);
    tell(event);
  };
}
