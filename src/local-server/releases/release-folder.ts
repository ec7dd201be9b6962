// What `npm run release` has put into the server's folder: one feed for each channel, and the least version served.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../shared/base/attempt';
import { RELEASE_FILE_NAME_PATTERN, RELEASE_VERSION_PATTERN } from '../../shared/online/release-manifest';

const Version = v.pipe(v.string(), v.regex(RELEASE_VERSION_PATTERN));
const Feed = v.object({
  version: Version,
  files: v.pipe(v.array(v.object({ url: v.pipe(v.string(), v.regex(RELEASE_FILE_NAME_PATTERN)) })), v.minLength(1)),
});
const ANY_VERSION = '0.0.0';

const readIn = (folder: string, name: string) => readFileSync(join(folder, name), 'utf8');

/** Null: nothing is offered there. */
export const readOffer = (folder: string, channel: 'latest' | 'beta') =>
  attempt(
    () => v.parse(Feed, JSON.parse(readIn(folder, `${channel}.json`))),
    () => null,
  );

export const readLeastVersion = (folder: string) =>
  attempt(
    () => v.parse(Version, readIn(folder, 'least-version').trim()),
    () => ANY_VERSION,
  );
