// When a service was last used, and by what. The longer ago, the sooner it falls asleep.
export type UseCause =
  | 'shown'
  | 'left'
  | 'key'
  | 'reload'
  | 'home'
  /** Its number of unread messages changed. */
  | 'unread'
  | 'notification'
  | 'automation'
  | 'call'
  /** Somebody watches it or works in it from elsewhere. */
  | 'viewer';

export type LastUse = ReturnType<typeof createLastUse>;

export function createLastUse(now: () => number) {
  let at = now();
  let cause: UseCause | null = null;
  return Object.freeze({
    touch(why: UseCause) {
      at = now();
      cause = why;
    },
    at: () => at,
    /** Null: it was only opened. */
    cause: () => cause,
    /** Development builds: as if it were so much longer ago. */
    age(ms: number) {
      at -= ms;
    },
  });
}
