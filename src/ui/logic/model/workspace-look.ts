// The colours and icons of workspaces, and when their rail must make room.
import type { Workspace } from '../../../shared/services/workspace';

/** Offered in the editor, in this order. */
export const WORKSPACE_COLORS = [
  '#6366f1',
  '#10b981',
  '#f59e0b',
  '#ec4899',
  '#06b6d4',
  '#8b5cf6',
  '#ef4444',
  '#84cc16',
  '#0ea5e9',
  '#f97316',
] as const;

/** One that no workspace has yet, as long as there is one. */
export function suggestWorkspaceColor(workspaces: readonly Pick<Workspace, 'color'>[]): string {
  const used = new Set(workspaces.map(({ color }) => color.toLowerCase()));
  const free = WORKSPACE_COLORS.find((color) => !used.has(color));
  return free ?? WORKSPACE_COLORS[workspaces.length % WORKSPACE_COLORS.length]!;
}

/** Anything else is an emoji. */
export const isWorkspaceIconName = (icon: string) => /^[a-z][a-z0-9]*(?:-[a-z0-9]+)*$/.test(icon);

// In pixels, as the sidebar draws them.
const RAIL_EDGES = 32;
const RAIL_ROW = 42;
const SIDEBAR_REST = 290;
const SERVICE_ROW = 54;
const MIN_SERVICE_ROWS = 5;

/** The services come first: the full rail may take a quarter of the height and must leave room for five of them. */
export function shouldCollapseWorkspaceRail(windowHeight: number, workspaceCount: number): boolean {
  const rail = RAIL_EDGES + RAIL_ROW * (workspaceCount + 1); // one row stands for all services
  return rail > windowHeight / 4 || (windowHeight - SIDEBAR_REST - rail) / SERVICE_ROW < MIN_SERVICE_ROWS;
}
