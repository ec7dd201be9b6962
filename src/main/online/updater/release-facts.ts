// What a release says of itself, and whether this installation can be updated at all.
import { accessSync, constants, readFileSync } from 'node:fs';
import { dirname, join, sep } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../shared/base/attempt';
import { TestReleaseKeysSchema } from '../../../shared/online/release-manifest';
import type { ReleaseKey } from './release/release-keys';

type Environment = Readonly<Record<string, string | undefined>>;
export type ReleaseFacts = { readonly feedUrl: string; readonly keys: readonly ReleaseKey[] };
export type DisabledReason = 'dev' | 'unsupported' | 'linux-package' | 'appimage-readonly' | 'no-config';

const isFeedUrl = (text: string) => {
  const { protocol, username, password, search, hash } = URL.parse(text) ?? {};
  return /^https?:$/.test(protocol ?? '') && !username && !password && !search && !hash;
};
const ReleaseFactsSchema = v.object({
  release: v.object({ feedUrl: v.pipe(v.string(), v.check(isFeedUrl)), keys: TestReleaseKeysSchema }),
});

/** The release script writes it into the application's own description. */
export const readReleaseFacts = (appFolder: string): ReleaseFacts | null =>
  attempt(
    () => v.parse(ReleaseFactsSchema, JSON.parse(readFileSync(join(appFolder, 'package.json'), 'utf8'))).release,
    () => null,
  );

/** A development build under test may name a feed. */
export function testFeedUrl(isPackaged: boolean, env: Environment, warn: (message: string) => void): string | null {
  const text = env['HV_TEST_UPDATE_FEED_URL']?.trim();
  if (isPackaged || env['HV_E2E'] !== '1' || !text) return null;
  if (isFeedUrl(text)) return text.endsWith('/') ? text : `${text}/`;
  warn('HV_TEST_UPDATE_FEED_URL bukan URL http(s) tanpa kredensial; diabaikan');
  return null;
}

const canWriteTo = (folder: string) =>
  attempt(
    () => {
      accessSync(folder, constants.W_OK);
      return true;
    },
    () => false,
  );

export type InstallationFacts = {
  isPackaged: boolean;
  platform: string;
  appFolder: string;
  env: Environment;
  release: ReleaseFacts | null;
};

/** Null: this is an image that can replace itself. */
export function detectDisabledReason(facts: InstallationFacts, isWritable = canWriteTo): DisabledReason | null {
  const { isPackaged, platform, appFolder, env, release } = facts;
  if (!isPackaged) return 'dev';
  if (platform !== 'linux') return 'unsupported';
  const { APPIMAGE: image, APPDIR: unpacked } = env;
  // A program that was started from another image has that one's variables.
  if (!image || !unpacked || !`${appFolder}${sep}`.startsWith(`${unpacked}${sep}`)) return 'linux-package';
  if (!isWritable(dirname(image))) return 'appimage-readonly';
  return release ? null : 'no-config';
}
