// Merges the settings leaf by leaf. A leaf is never deleted.
import { flattenSettingsData, type SettingsLeaves, unflattenLeaves } from '../document/settings-leaves';
import { leafTime, type SettingsBlock } from '../document/sync-doc';
import { type Leaf, leafHash, lwwLeaf, needsApply } from './last-writer';
import type { ShadowLeaf } from './shadow';

export type SettingOp = { path: string; value: unknown; time: number; hash: string };

export function leavesOfBlock(block: SettingsBlock | null | undefined): Map<string, Leaf> {
  if (!block) return new Map();
  return new Map(
    [...flattenSettingsData(block.data)].map(([path, value]) => [path, { value, time: leafTime(block, path) }]),
  );
}

function decideLeaf(value: unknown, remote: Leaf | undefined, entry: ShadowLeaf | undefined, now: number): Leaf {
  if (!entry) return remote ?? { value, time: now };
  const mine = { value, time: entry.time };
  if (entry.isPending) return !remote || leafHash(remote) === entry.groupHash ? mine : lwwLeaf(mine, remote);
  if (remote) return remote.time < entry.time ? mine : remote;
  return { value, time: entry.time || now };
}

export function mergeSettings(
  remoteBlock: SettingsBlock | null | undefined,
  entries: ReadonlyMap<string, ShadowLeaf>,
  local: SettingsLeaves,
  now: number,
) {
  const remote = leavesOfBlock(remoteBlock);
  const merged: Array<[path: string, leaf: Leaf]> = [];
  const ops: SettingOp[] = [];
  const pushed: string[] = [];

  for (const path of new Set([...remote.keys(), ...entries.keys(), ...local.keys()])) {
    const [theirs, entry] = [remote.get(path), entries.get(path)];
    const leaf = local.has(path) ? decideLeaf(local.get(path), theirs, entry, now) : theirs;
    if (!leaf) continue;
    merged.push([path, leaf]);
    const hash = leafHash(leaf);
    if (leaf !== theirs) pushed.push(path);
    else if (needsApply(entry, hash)) ops.push({ path, ...leaf, hash });
  }

  const block: SettingsBlock = {
    data: unflattenLeaves(merged.map(([path, { value }]) => [path, value])),
    updatedAt: Math.max(0, ...merged.map(([, { time }]) => time)),
    fields: Object.fromEntries(merged.map(([path, { time }]) => [path, time])),
  };
  return { block: merged.length > 0 ? block : null, ops, pushed };
}
