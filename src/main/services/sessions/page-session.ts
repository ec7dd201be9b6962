// What is remembered of a service's page while the page does not exist: its address, and its session storage by origin.
// Storage sizes are counted as the page counts them, in UTF-16 units; times are wall-clock milliseconds.
export const SNAPSHOT_MAX_KEYS = 4_096;
export const SNAPSHOT_ORIGIN_MAX_CHARS = 1_000_000;
export const SNAPSHOT_SERVICE_MAX_CHARS = 2_000_000;
export const SNAPSHOT_TOTAL_MAX_CHARS = 16_000_000;
export const SNAPSHOT_ORIGIN_TEXT_MAX = 512;
export const RESTORE_URL_MAX = 2_048;

/** How long a page may take to answer a script that reads its session. */
export const SESSION_CAPTURE_TIMEOUT_MS = 2_000;
/** A page that crashes so soon after it was loaded at a remembered address goes back to its home address. */
export const RESTORE_CRASH_WINDOW_MS = 60_000;

/** In the order of the storage's keys. */
export type StorageEntries = ReadonlyArray<readonly [key: string, value: string]>;

export type OriginCapture = {
  readonly origin: string;
  readonly at: number;
  readonly entries: StorageEntries;
  readonly chars: number;
};

/** An address counts only as long as the service still starts at the same home address. */
export type LastUrl = { readonly url: string; readonly home: string; readonly at: number };

/** A session that waits for its page to come back. */
export type PendingSession = {
  readonly id: string;
  readonly url: LastUrl | null;
  readonly origins: readonly OriginCapture[];
};

/** The session of a page that is awake now; storage that is too large arrives empty. */
export type LiveSession = {
  readonly id: string;
  readonly pageId: number;
  readonly origin: string;
  readonly entries: StorageEntries;
  readonly chars: number;
  readonly url: string | null;
  readonly home: string;
};

/** A remembered part that a page has just taken back. */
export type TakenPart = LastUrl | OriginCapture;

export const countChars = (entries: StorageEntries) =>
  entries.reduce((sum, [key, value]) => sum + key.length + value.length, 0);
