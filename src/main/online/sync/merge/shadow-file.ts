// The shadow as its file has it: with short names, as there may be thousands of entries.
import * as v from 'valibot';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { mapSchema } from '../document/map-schema';
import { ENTITY_KINDS, MAX_ENTITIES_PER_KIND, perKind } from '../document/sync-doc';
import type { ShadowEntry, ShadowLeaf, ShadowState } from './shadow';

const Whole = wholeNumber(0, Number.MAX_SAFE_INTEGER);
const ShortText = v.pipe(v.string(), v.maxLength(64));
const LocalId = v.pipe(v.string(), v.minLength(1), v.maxLength(128));
const flag = v.optional(v.boolean());
export const GroupIdSchema = matching(/^[0-9a-f]{32}$/);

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
  version: v.optional(Whole, 0),
  adopt: v.optional(v.boolean(), false),
  entities: v.optional(v.object(perKind(() => v.optional(mapSchema(v.string(), EntrySchema), {}))), {}),
  settings: v.optional(mapSchema(v.string(), LeafSchema), {}),
  order: v.optional(v.object({ services: order, workspaces: order }), {}),
  recover: v.optional(v.object({ ...perKind(() => flag), settings: flag }), {}),
  hold: v.optional(v.nullable(HoldSchema), null),
  ack: v.optional(
    v.object(perKind(() => v.optional(v.pipe(v.array(LocalId), v.maxLength(MAX_ENTITIES_PER_KIND))))),
    {},
  ),
  lastDocTime: v.optional(Whole, 0),
  serverAt: v.optional(Whole, 0),
  skew: v.optional(v.nullable(v.pipe(v.number(), v.integer())), null),
  lastOkAt: v.optional(Whole, 0),
  fpv: v.optional(v.pipe(Whole, v.minValue(1)), 1),
});

export type ShadowFile = v.InferOutput<typeof ShadowSchema>;
const mapValues = <From, To>(entries: Iterable<[string, From]>, convert: (value: From) => To) =>
  [...entries].map(([key, value]) => [key, convert(value)] as const);
const orNull = <From, To>(value: From | null, convert: (value: From) => To) => value && convert(value);

export const stateOfFile = ({ v: _, entities, settings, order, ack, fpv, ...same }: ShadowFile): ShadowState => ({
  ...same,
  entities: perKind((kind) => new Map(mapValues(Object.entries(entities[kind]), entryOfFile))),
  settings: new Map(mapValues(Object.entries(settings), leafOfFile)),
  order: { services: orNull(order.services, leafOfFile), workspaces: orNull(order.workspaces, leafOfFile) },
  allowedDeletions: ack,
  fingerprintVersion: fpv,
});

export function fileOfState(state: ShadowState): ShadowFile {
  const { entities, settings, order, allowedDeletions, fingerprintVersion, ...same } = state;
  return {
    v: 1,
    ...same,
    entities: perKind((kind) => Object.fromEntries(mapValues(entities[kind], fileOfEntry))),
    settings: Object.fromEntries(mapValues(settings, fileOfLeaf)),
    order: { services: orNull(order.services, fileOfLeaf), workspaces: orNull(order.workspaces, fileOfLeaf) },
    ack: allowedDeletions,
    fpv: fingerprintVersion,
  };
}
