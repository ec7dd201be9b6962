// The account's own names, as the server last told them.
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import type { Logger } from '../../../base/logging/log';
import type { HvChatOwnProfile } from '../contract';

export type OwnProfile = ReturnType<typeof createOwnProfile>;

export function createOwnProfile({ onChange, log }: { onChange: (() => void) | undefined; log: Logger }) {
  let seen: HvChatOwnProfile | null = null;
  return Object.freeze({
    read: () => seen,
    noteOwnProfile({ username, display_name: displayName }: HvChatProfile) {
      if (seen?.username === username && seen.displayName === displayName) return;
      seen = Object.freeze({ username, displayName });
      attempt(
        () => onChange?.(),
        (error) => log.warn('pendengar profil HV Chat melempar error', { err: errName(error) }),
      );
    },
  });
}
