// Writes the group's settings. A value that is refused here counts as seen, until the group has another one.
import { hashOf } from '../document/canonical-json';
import { DEFAULT_PROFILE_PATH, isSyncedSettingsPath } from '../document/settings-leaves';
import { isLive, recordOf } from '../document/sync-doc';
import type { SettingOp } from '../merge/merge-settings';
import type { Outcome, Pass } from './pass';

/**
 * Works in two rounds: the loop gathers the leaves to write, then the shadow is brought up to date
 * for the ops in seen. An edited leaf, or a default profile not here yet, skips seen, so its
 * shadow entry stays as it was.
 */
export function applySettings(pass: Pass, ops: readonly SettingOp[]): Outcome[] {
  if (ops.length === 0) return [];
  const { adapter, state, translator, expected, doc } = pass;
  const before = adapter.snapshot().settings;
  const leaves = new Map<string, unknown>();
  const seen: SettingOp[] = [];
  const outcomes: Outcome[] = [];

  for (const op of ops) {
    const { path, value } = op;
    if (expected.isLeafEdited(path, before.get(path))) continue;
    if (path !== DEFAULT_PROFILE_PATH) {
      if (isSyncedSettingsPath(path)) leaves.set(path, value);
    } else if (typeof value !== 'string') {
      leaves.set(path, null);
    } else if (isLive(recordOf(doc, 'networkProfiles', value))) {
      const profileId = translator.keyToLocal('networkProfiles', value);
      if (profileId === null) {
        outcomes.push('failed');
        pass.warnOnce(
          'ref:default-profile',
          'profil jaringan bawaan dari sinkron ditunda: profilnya belum ada di perangkat ini',
        );
        continue;
      }
      leaves.set(path, profileId);
    }
    // Also reached by ops that put nothing into leaves, such as a default profile that is dead in
    // the group. They count as seen, but get no outcome and no writtenInRun.
    seen.push(op);
  }

  const paths = adapter.applySettings(leaves);
  for (const path of leaves.keys()) outcomes.push(paths.includes(path) ? 'failed' : 'updated');
  if (paths.length > 0) pass.log.warn('pengaturan dari sinkron dilewati', { paths });

  // Read again after the write, because a refused leaf still has its old value. The hash is taken
  // from the sync form, not from the local one.
  const current = adapter.snapshot().settings;
  const inSyncForm = translator.settingsToSync(current);
  for (const { path, time, hash } of seen) {
    if (current.has(path)) expected.wroteLeaf(path, current.get(path));
    state.settings.set(path, {
      localHash: current.has(path) ? hashOf(inSyncForm.get(path)) : null,
      time,
      isPending: false,
      groupHash: hash,
      writtenInRun: leaves.has(path) ? pass.session : undefined,
    });
  }
  return outcomes;
}
