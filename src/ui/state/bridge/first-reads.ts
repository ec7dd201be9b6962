// How long the page waits for the state that it starts with, and when it asks again for what it cannot do without.
export const REQUEST_TIMEOUT_MS = 8_000;

const RETRY_MS = [1_000, 2_000, 4_000, 8_000, 15_000];
export const retryDelayMs = (retriesSoFar: number) => RETRY_MS[retriesSoFar] ?? 30_000;
