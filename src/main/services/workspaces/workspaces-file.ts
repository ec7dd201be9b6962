// The file that holds the user's workspaces, and what can be saved of a damaged one.
import * as v from 'valibot';
import { isRecord } from '../../../shared/base/identifiers';
import { MAX_WORKSPACES, type Workspace, WorkspaceSchema } from '../../../shared/services/workspace';
import { frozenRecords } from '../registry/frozen-records';

const FrozenWorkspaceSchema = frozenRecords(WorkspaceSchema);

export const WorkspacesFileSchema = v.object({
  version: v.optional(v.literal(1), 1),
  /** In the user's order. */
  workspaces: v.optional(
    v.pipe(
      v.array(FrozenWorkspaceSchema),
      v.maxLength(MAX_WORKSPACES),
      v.check((list) => new Set(list.map(({ id }) => id)).size === list.length, 'id workspace ganda'),
    ),
    [],
  ),
});
export type WorkspacesFile = v.InferOutput<typeof WorkspacesFileSchema>;

/** Frozen, with every default filled in. Throws the problems of an invalid record. */
export const parseWorkspace = (raw: unknown): Workspace => v.parse(FrozenWorkspaceSchema, raw);

/** Null when there is nothing to save. */
export function salvageWorkspacesFile(raw: unknown): WorkspacesFile | null {
  if (!isRecord(raw)) return null;
  const workspaces = new Map<string, Workspace>();
  for (const item of Array.isArray(raw['workspaces']) ? raw['workspaces'] : []) {
    if (workspaces.size === MAX_WORKSPACES) break;
    const checked = v.safeParse(FrozenWorkspaceSchema, item);
    if (checked.success && !workspaces.has(checked.output.id)) workspaces.set(checked.output.id, checked.output);
  }
  return { version: 1, workspaces: [...workspaces.values()] };
}
