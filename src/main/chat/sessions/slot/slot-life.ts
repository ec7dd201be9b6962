// Whether the chat of a slot has been started. One that is over never starts again, and while the data is being wiped no
// account's chat may run.
export type SlotLife = ReturnType<typeof createSlotLife>;

export function createSlotLife() {
  let stage: 'stopped' | 'started' | 'over' = 'stopped';
  let wipes = 0;

  return Object.freeze({
    isStarted: () => stage === 'started',
    mayRun: () => stage === 'started' && wipes === 0,
    /** Answers false when there is nothing to start. */
    start(): boolean {
      if (stage !== 'stopped') return false;
      stage = 'started';
      return true;
    },
    stop() {
      if (stage === 'started') stage = 'stopped';
    },
    end() {
      stage = 'over';
    },
    /** Each wipe ends with `endWipe`. */
    beginWipe() {
      wipes++;
    },
    endWipe() {
      wipes = Math.max(0, wipes - 1);
    },
  });
}
