// Updates a Linux image: asks the feed, downloads, and replaces the file that the person starts.
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { compareAppVersions } from '../../../../shared/base/app-version';
import { attempt } from '../../../../shared/base/attempt';
import { UUID_PATTERN } from '../../../../shared/base/identifiers';
import type { ReleaseChannel } from '../../../../shared/online/release-manifest';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { requireSpace } from '../../../base/storage/free-space';
import type { Timers } from '../../../base/timing/timers';
import type { ReleaseFile } from '../release/downloaded-file';
import { classifyUpdateError } from '../texts/update-failures';
import { installImage, removeHalfInstalled } from './install-image';
import { downloadRelease, type Fetch } from './release-download';
import { type FeedRecord, feedAddress, readFeed } from './update-feed';

export type ReadyUpdate = { version: string; path: string; entry: ReleaseFile };
export type UpdateEngine = {
  /** Null: nothing newer. */
  check(channel: ReleaseChannel): Promise<FeedRecord | null>;
  download(entry: ReleaseFile, onProgress: (percent: number) => void): Promise<string>;
  /**
   * Only for a verified file: it runs, and tries itself without showing anything. Null: it can start here. Otherwise it
   * cannot, and this is what it said.
   */
  unpack(path: string): Promise<string | null>;
  /** Throws as a full disk does, before anything has to stop for an installation that cannot succeed. */
  requireRoom(update: ReadyUpdate): void;
  /** Answers the image to start from now on. */
  install(update: ReadyUpdate): string;
  /** Stands for this installation when a release comes to some first. */
  stagingId(): string;
};
export type ImageEngineDeps = {
  feedUrl: string;
  image: string;
  currentVersion: string;
  userData: string;
  fetch: Fetch;
  timers: Timers;
};

const UNPACK_LIMIT_MS = 5 * 60_000;
/** As the image's first lines end when the new version has failed its trial. */
const CANNOT_START = 3;
const LONGEST_REASON = 2_000;

type FailedRun = Error & { code?: unknown; stderr?: string };

export function createImageEngine(deps: ImageEngineDeps): UpdateEngine {
  const { feedUrl, image, currentVersion, userData, fetch, timers } = deps;
  const folder = join(userData, 'update-download');
  const idFile = join(userData, 'update-staging-id');

  return Object.freeze({
    async check(channel) {
      attempt(
        () => removeHalfInstalled(image, currentVersion),
        () => {}, // it only takes room
      );
      const record = await readFeed(fetch, feedUrl, channel);
      const version = record?.['version'];
      return typeof version === 'string' && compareAppVersions(version, currentVersion) > 0 ? record : null;
    },
    download: (entry, onProgress) =>
      downloadRelease({ fetch, folder, timers }, feedAddress(feedUrl, entry.name), entry, onProgress),
    async unpack(path) {
      const env = { ...process.env, LC_ALL: 'C' }; // its failures are told apart by their words
      const options = { env, timeout: UNPACK_LIMIT_MS };
      try {
        await promisify(execFile)('/bin/sh', [path, '--unpack'], options);
        return null;
      } catch (cause) {
        const error = cause as FailedRun;
        // `tar` names the full disk only from the second file on that finds no room.
        if (/: Wrote only \d+ of /.test(error.message)) throw Object.assign(error, { code: 'ENOSPC' });
        if (error.code !== CANNOT_START || classifyUpdateError(error.message) === 'disk-full') throw error;
        return (error.stderr ?? '').slice(-LONGEST_REASON);
      }
    },
    requireRoom: ({ entry }) => requireSpace(dirname(image), entry.size),
    install: ({ version, path, entry }) => installImage({ image, currentVersion, download: path, entry, version }),
    stagingId() {
      try {
        const known = readFileSync(idFile, 'utf8').trim();
        if (UUID_PATTERN.test(known)) return known;
      } catch {
        // the first time
      }
      const id = randomUUID();
      writeAtomic(idFile, id);
      return id;
    },
  } satisfies UpdateEngine);
}
