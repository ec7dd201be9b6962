// How large and how deep a document from elsewhere may be. Nothing here recurses, so no input can fill the stack.
import { isRecord } from '../../../../shared/base/identifiers';
import { ENTITY_KINDS } from './sync-doc';

const MAX_DOC_NODES = 2_000_000;
export const MAX_DOC_DEPTH = 40;
export const MAX_FREE_NODES = 10_000;
export const MAX_FREE_DEPTH = 32;

/**
 * Walks with a list of open objects in place of calls. The root counts as one node and each member
 * as one more, plain values included: an array of 9,999 zeros has 10,000 nodes.
 */
export function boundedValue(root: unknown, maxDepth: number, maxNodes: number): boolean {
  const open = [{ value: root, depth: 0 }];
  let nodes = 1;
  for (let next = open.pop(); next; next = open.pop()) {
    const { value, depth } = next;
    if (typeof value !== 'object' || value === null) continue;
    const children: unknown[] = Array.isArray(value) ? value : Object.values(value);
    nodes += children.length;
    // Only objects and arrays get here, so even an empty one at `maxDepth` is refused. With a
    // limit of 32, 32 nested arrays pass, the innermost being at depth 31, and 33 do not.
    if (depth >= maxDepth || nodes > maxNodes) return false;
    for (const child of children) if (typeof child === 'object') open.push({ value: child, depth: depth + 1 });
  }
  return true;
}

const isFree = (part: unknown) => boundedValue(part, MAX_FREE_DEPTH, MAX_FREE_NODES);

/** What is no object passes: the schema refuses it. */
const everyMember = (value: unknown, check: (member: unknown, name: string) => boolean) =>
  !isRecord(value) || Object.entries(value).every(([name, member]) => check(member, name));

/**
 * Each field inside `data` gets the free limits for itself, so one large field does not use up
 * those of its neighbours.
 */
const boundedRecord = (record: unknown) =>
  everyMember(record, (member, name) => (name === 'data' ? everyMember(member, isFree) : isFree(member)));

/**
 * A kind that is not known is measured as a single value, however many records it holds.
 */
const boundedKind = (records: unknown, name: string) =>
  ENTITY_KINDS.some((kind) => kind === name) ? everyMember(records, boundedRecord) : isFree(records);

function boundedMember(member: unknown, name: string) {
  if (name === 'entities') return everyMember(member, boundedKind);
  return name === 'settings' ? everyMember(member, isFree) : isFree(member);
}

/**
 * The whole is measured first, so the closer checks run only on a document of limited size.
 */
export const boundedDoc = (raw: unknown) =>
  !isRecord(raw) || (boundedValue(raw, MAX_DOC_DEPTH, MAX_DOC_NODES) && everyMember(raw, boundedMember));
