// This computer's memory of what it last agreed on with the group, item by item, and of what is still pending here.
import type { EntityKind, HeldDeletion } from '../../../../shared/online/sync-status';
import { ENTITY_KINDS, type OrderKind, perKind } from '../document/sync-doc';

export const FINGERPRINT_VERSION = 2;
export const RECOVER_KINDS = [...ENTITY_KINDS, 'settings'] as const;
export type RecoverKind = (typeof RECOVER_KINDS)[number];

/** Of a settings leaf, or of an order. */
export type ShadowLeaf = {
  /** Of the local value, as it was last seen. */
  localHash: string | null;
  /** Of its version. */
  time: number;
  /** It was changed here, and is not stored in the group yet. */
  isPending: boolean;
  /** Of the group's side, as it was last seen; null has it applied again. */
  groupHash: string | null;
  /** The run in which sync wrote the local value. It may have ended before its store was saved. */
  writtenInRun?: string | undefined;
};
export type ShadowEntry = ShadowLeaf & {
  /** Null without a local copy. */
  localId: string | null;
  /** The local id that it had. */
  formerId?: string | undefined;
  deletedAt: number | null;
  /** The group's version still has to be written here. */
  isUnapplied?: boolean | undefined;
  /** This service's own network route outlives the next write from the group. */
  keepsRoute?: boolean | undefined;
  /** The hash of the group's icon that a larger one has replaced here. That one cannot travel, so the others keep theirs. */
  replacedIcon?: string | undefined;
};

export type ShadowState = {
  groupId: string | null;
  /** Of the document that was last merged. */
  version: number;
  /** Local records must be matched to the group's before the next merge. */
  adopt: boolean;
  entities: Record<EntityKind, Map<string, ShadowEntry>>;
  settings: Map<string, ShadowLeaf>;
  order: Record<OrderKind, ShadowLeaf | null>;
  /** Kinds whose local file was damaged: the group's side comes back, and nothing of them is sent. */
  recover: Partial<Record<RecoverKind, boolean | undefined>>;
  /** A mass deletion that waits for the user. */
  hold: { items: HeldDeletion[] } | null;
  /** Local ids whose deletion the user has allowed. */
  allowedDeletions: Partial<Record<EntityKind, string[] | undefined>>;
  lastDocTime: number;
  serverAt: number;
  /** The local clock minus the hub's. */
  skew: number | null;
  lastOkAt: number;
  fingerprintVersion: number;
};

export const emptyShadow = (groupId: string | null, adopt = false): ShadowState => ({
  groupId,
  version: 0,
  adopt,
  entities: perKind(() => new Map()),
  settings: new Map(),
  order: { services: null, workspaces: null },
  recover: {},
  hold: null,
  allowedDeletions: {},
  lastDocTime: 0,
  serverAt: 0,
  skew: null,
  lastOkAt: 0,
  fingerprintVersion: FINGERPRINT_VERSION,
});
