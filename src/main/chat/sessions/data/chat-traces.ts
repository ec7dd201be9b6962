// Tells whether somebody has chatted on this computer. What cannot be read counts as chat data.
import { lstatSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../../../shared/base/attempt';
import { errorCodeOf, HVCHAT_DIR } from './chat-folder';
import { HVCHAT_ENROLLED_MARKER, HVCHAT_USED_MARKER } from './markers';

const lies = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined;

/** Folders of accounts that never became a device do not count. */
export function hasHvChatLocalData(userData: string): boolean {
  const root = join(userData, HVCHAT_DIR);
  return attempt(
    () =>
      readdirSync(root, { withFileTypes: true }).some(
        (entry) => !entry.isDirectory() || lies(join(root, entry.name, HVCHAT_ENROLLED_MARKER)),
      ),
    (error) => errorCodeOf(error) !== 'ENOENT',
  );
}

/** Also after all chat data was wiped. */
export const hvChatEverActive = (userData: string): boolean =>
  attempt(
    () => lies(join(userData, HVCHAT_USED_MARKER)),
    () => true,
  ) || hasHvChatLocalData(userData);
