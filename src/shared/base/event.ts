// One kind of event that listeners can follow. A listener that throws never stops the others.
export type Unsubscribe = () => void;
export type Listener<T> = (value: T) => void;

export type Event<T> = {
  /** Listeners run in the order in which they were added; the answer removes this one. */
  on(listener: Listener<T>): Unsubscribe;
  emit(value: T): void;
  clear(): void;
};

export function createEvent<T>(onListenerError: (error: unknown) => void): Event<T> {
  const listeners = new Set<{ call: Listener<T> }>();

  return Object.freeze({
    on(call: Listener<T>) {
      const entry = { call }; // the same function may listen twice
      listeners.add(entry);
      return () => {
        listeners.delete(entry);
      };
    },
    emit(value: T) {
      for (const entry of [...listeners]) {
        if (!listeners.has(entry)) continue; // removed by an earlier listener
        try {
          entry.call(value);
        } catch (error) {
          onListenerError(error);
        }
      }
    },
    clear() {
      listeners.clear();
    },
  });
}
