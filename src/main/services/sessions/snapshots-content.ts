// What the file of page sessions holds, and how much of it there may be.
import { createHash } from 'node:crypto';
import * as v from 'valibot';
import { INSTANCE_ID_PATTERN } from '../../../shared/base/identifiers';
import { matching } from '../../../shared/base/schema-rules';
import { KEEP_SIGNED_IN_DAYS } from './keep-signature';
import {
  countChars,
  type LastUrl,
  type OriginCapture,
  type PendingSession,
  RESTORE_URL_MAX,
  SNAPSHOT_MAX_KEYS,
  SNAPSHOT_ORIGIN_TEXT_MAX,
  SNAPSHOT_SERVICE_MAX_CHARS,
  SNAPSHOT_TOTAL_MAX_CHARS,
} from './page-session';

const SNAPSHOT_FILE_MAX_ORIGINS = 64;
const SNAPSHOT_MAX_AGE_MS = KEEP_SIGNED_IN_DAYS * 24 * 60 * 60_000;
const SNAPSHOT_FUTURE_TOLERANCE_MS = 24 * 60 * 60_000; // clocks are set back now and then

const text = (maxLength: number) => v.pipe(v.string(), v.maxLength(maxLength));
const time = v.pipe(v.number(), v.finite());
const FileSchema = v.object({
  v: v.literal(1),
  services: v.array(
    v.object({
      id: matching(INSTANCE_ID_PATTERN),
      url: v.nullable(v.object({ url: text(RESTORE_URL_MAX), home: v.string(), at: time })),
      origins: v.pipe(
        v.array(
          v.object({
            o: text(SNAPSHOT_ORIGIN_TEXT_MAX),
            at: time,
            e: v.pipe(v.array(v.strictTuple([v.string(), v.string()])), v.maxLength(SNAPSHOT_MAX_KEYS)),
          }),
        ),
        v.maxLength(SNAPSHOT_FILE_MAX_ORIGINS),
      ),
    }),
  ),
});

/** Throws for anything else than a whole file. */
export function parseSnapshotsFile(fileText: string): PendingSession[] {
  return v.parse(FileSchema, JSON.parse(fileText)).services.map(({ id, url, origins }) => ({
    id,
    url,
    origins: origins.map(({ o: origin, at, e: entries }) => ({ origin, at, entries, chars: countChars(entries) })),
  }));
}

export const formatSnapshotsFile = (services: readonly PendingSession[]): string =>
  JSON.stringify({
    v: 1,
    services: services.map(({ id, url, origins }) => ({
      id,
      url: url && { url: url.url, home: url.home, at: url.at },
      origins: origins.map(({ origin, at, entries }) => ({ o: origin, at, e: entries })),
    })),
  });

/** The times between which a session is still worth anything. */
export const freshTimes = (nowMs: number) => ({
  from: nowMs - SNAPSHOT_MAX_AGE_MS,
  to: nowMs + SNAPSHOT_FUTURE_TOLERANCE_MS,
});

export function dropStale(session: PendingSession, nowMs: number): PendingSession {
  const { from, to } = freshTimes(nowMs);
  const isFresh = ({ at }: { at: number }) => at >= from && at <= to;
  const { id, url, origins } = session;
  return { id, url: url && isFresh(url) ? url : null, origins: origins.filter(isFresh) };
}

export const countParts = ({ url, origins }: PendingSession) => origins.length + (url ? 1 : 0);

/** The session of a page that is awake. Storage without entries was emptied by the page. */
export type LiveRecord = {
  readonly pageId: number;
  readonly capture: OriginCapture | null;
  readonly url: LastUrl | null;
};

/** What a page shows now counts more than what still waits from earlier. */
export function mergeSession(id: string, live: LiveRecord | undefined, pending: PendingSession | undefined) {
  const waiting = (pending?.origins ?? []).filter(({ origin }) => origin !== live?.capture?.origin);
  const origins = [...(live?.capture ? [live.capture] : []), ...waiting.toSorted((a, b) => b.at - a.at)];
  return {
    id,
    url: live ? live.url : (pending?.url ?? null),
    origins: origins.filter(({ entries }) => entries.length > 0),
  };
}

/** Takes items in order and leaves out each that would be too much. */
function takeWithin<T>(items: readonly T[], maxChars: number, charsOf: (item: T) => number): T[] {
  let chars = 0;
  return items.filter((item) => {
    if (chars + charsOf(item) > maxChars) return false;
    chars += charsOf(item);
    return true;
  });
}

const sumChars = ({ origins }: PendingSession) => origins.reduce((sum, { chars }) => sum + chars, 0);
const newestTime = ({ url, origins }: PendingSession) =>
  Math.max(url?.at ?? Number.NEGATIVE_INFINITY, ...origins.map(({ at }) => at));
const byText =
  <T>(textOf: (item: T) => string) =>
  (a: T, b: T) =>
    textOf(a) < textOf(b) ? -1 : 1;

export type SnapshotsContent = {
  readonly services: readonly PendingSession[];
  readonly chars: number;
  /** Changes with the content, not with its times. */
  readonly fingerprint: string;
  /** Names every service, origin and storage key. */
  readonly keys: ReadonlySet<string>;
};

/** Within a service the origins come in the order in which they are wanted; services give way to newer ones. */
export function packContent(sessions: readonly PendingSession[]): SnapshotsContent {
  const limited = sessions
    .map(({ id, url, origins }) => {
      const kept = takeWithin(origins, SNAPSHOT_SERVICE_MAX_CHARS, ({ chars }) => chars).slice(
        0,
        SNAPSHOT_FILE_MAX_ORIGINS,
      );
      return { id, url, origins: kept.toSorted(byText(({ origin }) => origin)) };
    })
    .filter((session) => countParts(session) > 0)
    .toSorted((a, b) => newestTime(b) - newestTime(a));
  const services = takeWithin(limited, SNAPSHOT_TOTAL_MAX_CHARS, sumChars).toSorted(byText(({ id }) => id));

  const hash = createHash('sha256');
  const keys = new Set<string>();
  for (const { id, url, origins } of services) {
    hash.update(JSON.stringify([id, url?.url, url?.home]));
    keys.add(`${id}|`);
    for (const { origin, entries } of origins) {
      hash.update(JSON.stringify([origin, entries]));
      keys.add(`${id}|${origin}|`);
      for (const [key] of entries) keys.add(`${id}|${origin}|${key}`);
    }
  }
  const chars = services.reduce((sum, session) => sum + sumChars(session), 0);
  return { services, chars, fingerprint: hash.digest('hex'), keys };
}

/** Something that was there is gone, as after a sign-out: the older content must not come back. */
export const removesSomething = (before: Pick<SnapshotsContent, 'keys'>, after: Pick<SnapshotsContent, 'keys'>) =>
  [...before.keys].some((key) => !after.keys.has(key));

const SNAPSHOT_MIN_WRITE_GAP_MS = 60_000;
const SNAPSHOT_LARGE_CHARS = 1_000_000;
const SNAPSHOT_LARGE_WRITE_GAP_MS = 10 * 60_000;
const SNAPSHOT_REWRITE_MS = 6 * 60 * 60_000; // so that the times in the file stay fresh

export type WriteFacts = {
  isChanged: boolean;
  /** Something that is in the file is gone. */
  isLacking: boolean;
  chars: number;
  sinceWriteMs: number;
};

export function decideWrite({ isChanged, isLacking, chars, sinceWriteMs }: WriteFacts): boolean {
  if (isLacking) return true;
  const gapMs = !isChanged
    ? SNAPSHOT_REWRITE_MS
    : chars >= SNAPSHOT_LARGE_CHARS
      ? SNAPSHOT_LARGE_WRITE_GAP_MS
      : SNAPSHOT_MIN_WRITE_GAP_MS;
  return sinceWriteMs >= gapMs || sinceWriteMs < 0; // the clock was set back
}
