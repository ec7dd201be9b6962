// Wipes what one owner leaves on this computer before somebody else uses it. Every store gets its turn, whatever the
// others do; then the person reads what is left, since a wipe that left something behind must not look complete.

import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import { eraseTracesOfDamage } from '../../base/storage/erase-state-file';
import type { FeatureLife } from '../features/feature';
import type { Core } from '../wiring/create-core';
import { incompleteWipeText } from './wipe-texts';

/** Whoever signs out, or somebody who has signed in after them. */
export type WipeAskedBy = 'leaver' | 'newcomer';
export type WipeDeps = {
  userData: string;
  core: {
    registry: Pick<Core['registry'], 'list' | 'remove' | 'flush' | 'isSaved'>;
    workspaces: Pick<Core['workspaces'], 'list' | 'remove' | 'flush' | 'isSaved'>;
    downloads: Pick<Core['downloads'], 'erase'>;
    signIns: { info: Pick<Core['signIns']['info'], 'clearLocalData'> };
  };
  features: Readonly<Record<string, Pick<FeatureLife, 'stopSharing' | 'clearLocalData'>>>;
  askedBy: WipeAskedBy;
  lang: () => Lang;
  log: Pick<Logger, 'error'>;
};

/** Lists that go on empty. Traces of their damage would keep the storage of lost services from being swept. */
const LISTS = ['services', 'workspaces', 'network'];

/** Features that are not named come after these, then the lock; the owner gate is last, as it looks at what is left. */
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

/** Until everything is gone, the rest still belongs to the former owner, also after a restart. */
const markOf = (userData: string) => join(userData, 'wipe-unfinished');
export const isWipeUnfinished = (userData: string) => existsSync(markOf(userData));
/** It can be finished without a question: a newcomer is asked again, and may think better of it. */
export const isLeaversWipeUnfinished = (userData: string) =>
  isWipeUnfinished(userData) && readFileSync(markOf(userData), 'utf8') === ('leaver' satisfies WipeAskedBy);
/** The owner has come back, and goes on with what is left. */
export const giveUpWipe = (userData: string) => rmSync(markOf(userData), { force: true });

/** Fails with a `CoreError` that names what is left. */
export async function wipeLocalData({ userData, core, features, askedBy, lang, log }: WipeDeps): Promise<void> {
  const { registry, workspaces, downloads, signIns } = core;
  const left: string[] = [];

  const wipe = (what: string, step: () => unknown) =>
    attemptAsync(step, (err) => {
      log.error('data lokal gagal dihapus', { what, err });
      left.push(what);
    });

  /** What was taken out of a list comes back with the next start unless the list is written. */
  const save = (what: string, list: { flush(): void; isSaved(): boolean }) =>
    wipe(what, () => {
      list.flush();
      if (!list.isSaved()) throw new Error('daftar tidak tersimpan');
    });

  const clear = (name: string) => wipe(name, () => features[name]?.clearLocalData?.());

  attempt(
    () => writeFileSync(markOf(userData), askedBy),
    (err) => log.error('penghapusan data lokal tidak bisa ditandai', { err }),
  );
  const all = Object.entries(features);
  for (const [name, feature] of all) await wipe(name, () => feature.stopSharing?.());
  await clear('chat');
  for (const { id } of registry.list()) await wipe('services', () => registry.remove(id, { clearData: true }));
  await save('services', registry);
  await wipe('signIns', signIns.info.clearLocalData);
  for (const { id } of workspaces.list())
    await wipe('workspaces', () => workspaces.remove(id, { moveServicesTo: null }));
  await save('workspaces', workspaces);
  for (const list of LISTS) await wipe(list, () => eraseTracesOfDamage(join(userData, `${list}.json`)));
  await wipe('downloads', downloads.erase); // the list; the files are the person's own
  const others = Object.keys(features).filter((name) => !['chat', 'lock', 'owner'].includes(name));
  for (const name of new Set([...AFTER_SERVICES, ...others])) await clear(name);
  if (left.length === 0) await clear('lock'); // until then it still has something to hide
  if (left.length === 0) await wipe('others', () => giveUpWipe(userData));
  await clear('owner');
  if (left.length > 0) throw new CoreError('storage_failed', incompleteWipeText(lang(), left));
}
