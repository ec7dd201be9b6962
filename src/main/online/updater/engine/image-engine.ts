// Updates a Linux image: asks the feed, downloads, and replaces the file that the person starts.
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { compareAppVersions } from '../../../../shared/base/app-version';
import { attempt } from '../../../../shared/base/attempt';
import { UUID_PATTERN } from '../../../../shared/base/identifiers';
import type { ReleaseChannel } from '../../../../shared/online/release-manifest';
import { writeAtomic } from '../../../base/storage/atomic-write';
import type { Timers } from '../../../base/timing/timers';
import type { ReleaseFile } from '../release/downloaded-file';
import { installImage, removeHalfInstalled } from './install-image';
import { downloadRelease, type Fetch } from './release-download';
import { type FeedRecord, feedAddress, readFeed } from './update-feed';

export type ReadyUpdate = { version: string; path: string; entry: ReleaseFile };
export type UpdateEngine = {
  /** Null: nothing newer. */
  check(channel: ReleaseChannel): Promise<FeedRecord | null>;
  download(entry: ReleaseFile, onProgress: (percent: number) => void): Promise<string>;
  /** Only for a verified file: it runs. What would keep the new version from starting shows now. */
  unpack(path: string): Promise<void>;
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
      await promisify(execFile)('/bin/sh', [path, '--unpack'], options).catch((error: Error) => {
        // `tar` names the full disk only from the second file on that finds no room.
        throw /: Wrote only \d+ of /.test(error.message) ? Object.assign(error, { code: 'ENOSPC' }) : error;
      });
    },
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
