// Reads the vendor's update feed: one record for each channel, with the files beside it.
import { isRecord } from '../../../../shared/base/identifiers';
import type { ReleaseChannel } from '../../../../shared/online/release-manifest';
import { readLimitedText } from '../../../base/limits/limited-body';
import type { Fetch } from './release-download';

/** Nothing in it is believed before its signature was checked. */
export type FeedRecord = Readonly<Record<string, unknown>>;

const MAX_FEED_BYTES = 65_536;
const FEED_LIMIT_MS = 30_000;

export const feedAddress = (feedUrl: string, file: string) => new URL(encodeURIComponent(file), feedUrl).href;

/** For failures that are the server's. */
export function serverError(code: string, statusCode?: number): Error {
  return Object.assign(new Error(`server pembaruan: ${statusCode ?? code}`), {
    code: `ERR_UPDATER_${code}`,
    statusCode,
  });
}

/** Null: the vendor offers nothing, for example after a release was taken back. */
export async function readFeed(fetch: Fetch, feedUrl: string, channel: ReleaseChannel): Promise<FeedRecord | null> {
  const signal = AbortSignal.timeout(FEED_LIMIT_MS);
  const options = { credentials: 'omit', cache: 'no-store', redirect: 'error', signal } as const;
  const response = await fetch(feedAddress(feedUrl, `${channel}.json`), options);
  if (response.status === 404) return null;
  if (response.status !== 200) throw serverError('FEED', response.status);
  const text = await readLimitedText(response.body, MAX_FEED_BYTES);
  let record: unknown;
  try {
    record = JSON.parse(text ?? '');
  } catch {
    throw serverError('FEED_UNREADABLE');
  }
  if (!isRecord(record)) throw serverError('FEED_UNREADABLE');
  return record;
}
