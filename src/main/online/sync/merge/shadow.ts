// This computer's memory of what it last agreed on with the group, item by item, and of what is still pending here.
import * as v from 'valibot';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import type { EntityKind } from '../../../../shared/online/sync-status';
import { mapSchema } from '../document/map-schema';
import { ENTITY_KINDS, MAX_ENTITIES_PER_KIND, perKind } from '../document/sync-doc';

export const FINGERPRINT_VERSION = 2;
export const RECOVER_KINDS = [...ENTITY_KINDS, 'settings'] as const;
export type RecoverKind = (typeof RECOVER_KINDS)[number];

const Whole = wholeNumber(0, Number.MAX_SAFE_INTEGER);
const ShortText = v.pipe(v.string(), v.maxLength(64));
const LocalId = v.pipe(v.string(), v.minLength(1), v.maxLength(128));
const flag = v.optional(v.boolean());
export const GroupIdSchema = matching(/^[0-9a-f]{32}$/);

/** Of a settings leaf, or of an order. */
const LeafSchema = v.object({
  /** The hash of the local value as it was last seen. */
  h: v.nullable(ShortText),
  /** The time of its version. */
  t: Whole,
  /** Pending: changed here, and not stored in the group yet. */
  p: v.boolean(),
  /** The hash of the group's side as it was last seen; null has it applied again. */
  r: v.nullable(ShortText),
  /** The mark of the run in which sync wrote the local value. That run may have ended before its store was saved. */
  c: v.optional(ShortText),
  /** Keep this service's own network route at the next write from the group. */
  kr: flag,
});

const EntrySchema = v.object({
  /** The local id; null without a local copy. */
  l: v.nullable(LocalId),
  h: LeafSchema.entries.h,
  t: Whole,
  /** When it was deleted. */
  d: v.nullable(Whole),
  p: v.boolean(),
  r: LeafSchema.entries.r,
  /** Unapplied: the group's version still has to be written here. */
  u: flag,
  c: LeafSchema.entries.c,
  /** The local id that it had. */
  l0: v.optional(LocalId),
  kr: flag,
  /** The hash of the group's icon that a larger one has replaced here. That one cannot travel, so the others keep theirs. */
  i: v.optional(ShortText),
});

const order = v.optional(v.nullable(LeafSchema), null);
const HoldSchema = v.object({
  items: v.pipe(v.array(v.object({ kind: v.picklist(ENTITY_KINDS), count: Whole })), v.maxLength(3)),
});

export const ShadowSchema = v.object({
  v: v.optional(v.literal(1), 1),
  groupId: v.optional(v.nullable(GroupIdSchema), null),
  /** Of the document that was last merged. */
  version: v.optional(Whole, 0),
  /** Local records must be matched to the group's before the next merge. */
  adopt: v.optional(v.boolean(), false),
  entities: v.optional(v.object(perKind(() => v.optional(mapSchema(v.string(), EntrySchema), {}))), {}),
  settings: v.optional(mapSchema(v.string(), LeafSchema), {}),
  order: v.optional(v.object({ services: order, workspaces: order }), {}),
  /** Kinds whose local file was damaged: the group's side comes back, and nothing of them is sent. */
  recover: v.optional(v.object({ ...perKind(() => flag), settings: flag }), {}),
  /** A mass deletion that waits for the user. */
  hold: v.optional(v.nullable(HoldSchema), null),
  /** Local ids whose deletion the user has allowed. */
  ack: v.optional(
    v.object(perKind(() => v.optional(v.pipe(v.array(LocalId), v.maxLength(MAX_ENTITIES_PER_KIND))))),
    {},
  ),
  lastDocTime: v.optional(Whole, 0),
  serverAt: v.optional(Whole, 0),
  /** The local clock minus the hub's. */
  skew: v.optional(v.nullable(v.pipe(v.number(), v.integer())), null),
  lastOkAt: v.optional(Whole, 0),
  fpv: v.optional(v.pipe(Whole, v.minValue(1)), 1),
});

export type ShadowLeaf = v.InferOutput<typeof LeafSchema>;
export type ShadowEntry = v.InferOutput<typeof EntrySchema>;
export type ShadowFile = v.InferOutput<typeof ShadowSchema>;
export type ShadowState = Omit<ShadowFile, 'entities' | 'settings'> & {
  entities: Record<EntityKind, Map<string, ShadowEntry>>;
  settings: Map<string, ShadowLeaf>;
};

export const stateOfFile = (file: ShadowFile): ShadowState => ({
  ...file,
  entities: perKind((kind) => new Map(Object.entries(file.entities[kind]))),
  settings: new Map(Object.entries(file.settings)),
});

export const fileOfState = (state: ShadowState): ShadowFile => ({
  ...state,
  entities: perKind((kind) => Object.fromEntries(state.entities[kind])),
  settings: Object.fromEntries(state.settings),
});

export const emptyShadow = (groupId: string | null, adopt = false) =>
  stateOfFile(v.parse(ShadowSchema, { groupId, adopt, fpv: FINGERPRINT_VERSION }));
