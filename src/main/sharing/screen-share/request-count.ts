// How often a service has asked to share within the last minute, refused or not.
const RATE_WINDOW_MS = 60_000;
const MAX_KEPT = 20;

export function createRequestCount(now: () => number) {
  const times = new Map<string, readonly number[]>();

  return Object.freeze({
    /** Notes one more, and answers how many came before it. */
    note(serviceId: string): number {
      const at = now();
      const recent = (times.get(serviceId) ?? []).filter((before) => at - before < RATE_WINDOW_MS);
      times.set(serviceId, [...recent, at].slice(-MAX_KEPT));
      return recent.length;
    },
  });
}
