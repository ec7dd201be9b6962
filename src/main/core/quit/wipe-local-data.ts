// Wipes what one owner leaves on this computer before somebody else uses it. Every store gets its turn, whatever the
// others do; the first failure is then the answer, since a wipe that left something behind must not look complete.

import { attemptAsync } from '../../../shared/base/attempt';
import type { Logger } from '../../base/logging/log';
import type { FeatureLife } from '../features/feature';
import type { Core } from '../wiring/create-core';

export type WipeDeps = {
  core: {
    registry: Pick<Core['registry'], 'list' | 'remove'>;
    workspaces: Pick<Core['workspaces'], 'list' | 'remove'>;
    downloads: Pick<Core['downloads'], 'clear'>;
    signIns: { info: Pick<Core['signIns']['info'], 'clearLocalData'> };
  };
  features: Readonly<Record<string, Pick<FeatureLife, 'stopSharing' | 'clearLocalData'>>>;
  log: Pick<Logger, 'error'>;
};

/** Features that are not named come after these; the owner gate is last, as it looks at what is left. */
const AFTER_SERVICES = [
  'network',
  'activity',
  'transfer',
  'privacyScreen',
  'liveView',
  'diagnostics',
  'sendGuard',
  'team',
];

export async function wipeLocalData({ core, features, log }: WipeDeps): Promise<void> {
  const { registry, workspaces, downloads, signIns } = core;
  const failures: unknown[] = [];

  const wipe = (what: string, step: () => unknown) =>
    attemptAsync(step, (err) => {
      log.error('data lokal gagal dihapus', { what, err });
      failures.push(err);
    });

  const clear = (name: string) => wipe(name, () => features[name]?.clearLocalData?.());

  const all = Object.entries(features);
  for (const [name, feature] of all) await wipe(name, () => feature.stopSharing?.());
  await clear('chat');
  for (const { id } of registry.list()) await wipe(id, () => registry.remove(id, { clearData: true }));
  await wipe('sessions', signIns.info.clearLocalData);
  for (const { id } of workspaces.list()) await wipe(id, () => workspaces.remove(id, { moveServicesTo: null }));
  await wipe('downloads', downloads.clear); // the list; the files are the person's own
  const others = Object.keys(features).filter((name) => name !== 'chat' && name !== 'owner');
  for (const name of new Set([...AFTER_SERVICES, ...others, 'owner'])) await clear(name);
  if (failures.length > 0) throw failures[0];
}
