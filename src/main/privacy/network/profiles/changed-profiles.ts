// Which profiles of a list were edited or removed since.
import type { NetworkProfile } from '../../../../shared/privacy/network-profile';

export const changedProfileIds = (before: readonly NetworkProfile[], after: readonly NetworkProfile[]): string[] =>
  before.filter(({ id, updatedAt }) => after.find((now) => now.id === id)?.updatedAt !== updatedAt).map(({ id }) => id);
