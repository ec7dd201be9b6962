// Runs a few jobs at once, and never two that share a key. Jobs of one key keep their order.

export type ScheduleHandle = {
  /** False once the job has started or was cancelled. */
  cancel(): boolean;
  isStarted(): boolean;
};

type Entry = { keys: readonly string[]; run: () => Promise<void>; isStarted: boolean };

export class KeyedScheduler {
  readonly #cap: number;
  readonly #onError: (error: unknown) => void;
  readonly #queue = new Set<Entry>();
  readonly #busyKeys = new Set<string>();
  #running = 0;

  constructor(cap: number, onError: (error: unknown) => void) {
    this.#cap = cap;
    this.#onError = onError;
  }

  /** `run` may have been called by the time this returns. */
  submit(keys: readonly string[], run: () => Promise<void>): ScheduleHandle {
    const entry: Entry = { keys, run, isStarted: false };
    this.#queue.add(entry);
    this.#pump();
    return {
      cancel: () => {
        if (!this.#queue.delete(entry)) return false;
        this.#pump();
        return true;
      },
      isStarted: () => entry.isStarted,
    };
  }

  running(): number {
    return this.#running;
  }

  #pump() {
    const reserved = new Set<string>();
    for (const entry of this.#queue) {
      if (this.#running >= this.#cap) return;
      const mustWait = entry.keys.some((key) => this.#busyKeys.has(key) || reserved.has(key));
      if (mustWait) for (const key of entry.keys) reserved.add(key);
      else this.#start(entry);
    }
  }

  #start(entry: Entry) {
    this.#queue.delete(entry);
    entry.isStarted = true;
    this.#running++;
    for (const key of entry.keys) this.#busyKeys.add(key);
    (async () => entry.run())()
      .catch(this.#onError)
      .finally(() => {
        this.#running--;
        for (const key of entry.keys) this.#busyKeys.delete(key);
        this.#pump();
      });
  }
}
