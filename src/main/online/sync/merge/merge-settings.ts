// Merges the settings leaf by leaf. A leaf is never deleted.
import { flattenSettingsData, type SettingsLeaves, unflattenLeaves } from '../document/settings-leaves';
import { leafTime, type SettingsBlock } from '../document/sync-doc';
import { type Leaf, leafHash, lwwLeaf, needsApply } from './last-writer';
import type { ShadowLeaf } from './shadow';

export type SettingOp = { path: string; value: unknown; t: number; hash: string };

export function leavesOfBlock(block: SettingsBlock | null | undefined): Map<string, Leaf> {
  if (!block) return new Map();
  return new Map([...flattenSettingsData(block.data)].map(([path, v]) => [path, { v, t: leafTime(block, path) }]));
}

function decideLeaf(value: unknown, remote: Leaf | undefined, entry: ShadowLeaf | undefined, now: number): Leaf {
  if (!entry) return remote ?? { v: value, t: now };
  const mine = { v: value, t: entry.t };
  if (entry.p) return !remote || leafHash(remote) === entry.r ? mine : lwwLeaf(mine, remote);
  if (remote) return remote.t < entry.t ? mine : remote;
  return { v: value, t: entry.t || now };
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
    else if (needsApply(entry, hash)) ops.push({ path, value: leaf.v, t: leaf.t, hash });
  }

  const block: SettingsBlock = {
    data: unflattenLeaves(merged.map(([path, { v }]) => [path, v])),
    updatedAt: Math.max(0, ...merged.map(([, { t }]) => t)),
    fields: Object.fromEntries(merged.map(([path, { t }]) => [path, t])),
  };
  return { block: merged.length > 0 ? block : null, ops, pushed };
}
