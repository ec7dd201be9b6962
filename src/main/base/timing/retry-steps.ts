// Delays between attempts, spread by chance so that many computers do not come back in step.
import { withJitter } from '../../../shared/online/hub-contract';

/** The last step repeats. */
export const stepAt = (stepsMs: readonly number[], index: number) => stepsMs[Math.min(index, stepsMs.length - 1)]!;

/** Up to a fifth more or less. */
export const jitter = (delayMs: number, random: () => number) => withJitter(delayMs, 0.2, random);
