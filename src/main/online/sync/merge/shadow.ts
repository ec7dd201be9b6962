// This computer's memory of what it last agreed on with the group, item by item, and of what is still pending here.
import * as v from 'valibot';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import type { EntityKind } from '../../../../shared/online/sync-status';
import { mapSchema } from '../document/map-schema';
import { ENTITY_KINDS, MAX_ENTITIES_PER_KIND, type OrderKind, perKind } from '../document/sync-doc';

export const FINGERPRINT_VERSION = 2;
export const RECOVER_KINDS = [...ENTITY_KINDS, 'settings'] as const;
export type RecoverKind = (typeof RECOVER_KINDS)[number];

const Whole = wholeNumber(0, Number.MAX_SAFE_INTEGER);
const ShortText = v.pipe(v.string(), v.maxLength(64));
const LocalId = v.pipe(v.string(), v.minLength(1), v.maxLength(128));
const flag = v.optional(v.boolean());
export const GroupIdSchema = matching(/^[0-9a-f]{32}$/);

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

// The file has short names, as there may be thousands of them.
const LeafSchema = v.object({
  h: v.nullable(ShortText),
  t: Whole,
  p: v.boolean(),
  r: v.nullable(ShortText),
  c: v.optional(ShortText),
});
const EntrySchema = v.object({
  ...LeafSchema.entries,
  l: v.nullable(LocalId),
  l0: v.optional(LocalId),
  d: v.nullable(Whole),
  u: flag,
  kr: flag,
  i: v.optional(ShortText),
});
type FileLeaf = v.InferOutput<typeof LeafSchema>;
type FileEntry = v.InferOutput<typeof EntrySchema>;

const leafOfFile = ({ h, t, p, r, c }: FileLeaf): ShadowLeaf => ({
  localHash: h,
  time: t,
  isPending: p,
  groupHash: r,
  writtenInRun: c,
});
const fileOfLeaf = ({ localHash, time, isPending, groupHash, writtenInRun }: ShadowLeaf): FileLeaf => ({
  h: localHash,
  t: time,
  p: isPending,
  r: groupHash,
  c: writtenInRun,
});
const entryOfFile = ({ l, l0, d, u, kr, i, ...leaf }: FileEntry): ShadowEntry => ({
  ...leafOfFile(leaf),
  localId: l,
  formerId: l0,
  deletedAt: d,
  isUnapplied: u,
  keepsRoute: kr,
  replacedIcon: i,
});
const fileOfEntry = (entry: ShadowEntry): FileEntry => ({
  ...fileOfLeaf(entry),
  l: entry.localId,
  l0: entry.formerId,
  d: entry.deletedAt,
  u: entry.isUnapplied,
  kr: entry.keepsRoute,
  i: entry.replacedIcon,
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

export type ShadowFile = v.InferOutput<typeof ShadowSchema>;
export type ShadowState = Omit<ShadowFile, 'entities' | 'settings' | 'order' | 'fpv'> & {
  entities: Record<EntityKind, Map<string, ShadowEntry>>;
  settings: Map<string, ShadowLeaf>;
  order: Record<OrderKind, ShadowLeaf | null>;
  fingerprintVersion: number;
};

const mapValues = <From, To>(entries: Iterable<[string, From]>, convert: (value: From) => To) =>
  [...entries].map(([key, value]) => [key, convert(value)] as const);
const orNull = <From, To>(value: From | null, convert: (value: From) => To) => value && convert(value);

export const stateOfFile = ({ fpv, entities, settings, order, ...plain }: ShadowFile): ShadowState => ({
  ...plain,
  entities: perKind((kind) => new Map(mapValues(Object.entries(entities[kind]), entryOfFile))),
  settings: new Map(mapValues(Object.entries(settings), leafOfFile)),
  order: { services: orNull(order.services, leafOfFile), workspaces: orNull(order.workspaces, leafOfFile) },
  fingerprintVersion: fpv,
});

export const fileOfState = ({ fingerprintVersion, entities, settings, order, ...plain }: ShadowState): ShadowFile => ({
  ...plain,
  entities: perKind((kind) => Object.fromEntries(mapValues(entities[kind], fileOfEntry))),
  settings: Object.fromEntries(mapValues(settings, fileOfLeaf)),
  order: { services: orNull(order.services, fileOfLeaf), workspaces: orNull(order.workspaces, fileOfLeaf) },
  fpv: fingerprintVersion,
});

export const emptyShadow = (groupId: string | null, adopt = false) =>
  stateOfFile(v.parse(ShadowSchema, { groupId, adopt, fpv: FINGERPRINT_VERSION }));
