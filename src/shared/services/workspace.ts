// A named group of services, with its rules for icon, colour and name.
import * as v from 'valibot';

export const MAX_WORKSPACES = 50;
export const MAX_WORKSPACE_NAME_CHARS = 64; // code points, after normalisation
export const DEFAULT_WORKSPACE_ICON = 'folder';

/** A new workspace takes the first of these that no other one uses. */
export const WORKSPACE_PALETTE = [
  '#8b5cf6',
  '#3b82f6',
  '#06b6d4',
  '#10b981',
  '#f59e0b',
  '#f43f5e',
  '#ec4899',
  '#6366f1',
  '#14b8a6',
  '#84cc16',
] as const;

const ICON_NAME = /^[a-z0-9]+(?:-[a-z0-9]+)*$/;
const EMOJI_PART = /\p{Extended_Pictographic}|\p{Regional_Indicator}/u;

/** What a reader sees as one character, of however many parts: a flag, or a family. */
export const isSingleEmoji = (text: string) =>
  text.length <= 64 && EMOJI_PART.test(text) && [...new Intl.Segmenter().segment(text)].length === 1;

/** An icon is the name of one, or exactly one emoji. */
export const isValidWorkspaceIcon = (icon: string) =>
  icon.length <= 64 && (ICON_NAME.test(icon) || isSingleEmoji(icon));

export const WorkspaceIdSchema = v.pipe(v.string(), v.regex(/^ws-[0-9a-f]{6}$/, 'id workspace tidak valid'));
export const WorkspaceColorSchema = v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i), v.toLowerCase());

export const WorkspaceSchema = v.pipe(
  v.object({
    id: WorkspaceIdSchema,
    name: v.pipe(v.string(), v.minLength(1), v.maxLength(256)),
    icon: v.pipe(v.string(), v.check(isValidWorkspaceIcon, 'ikon tidak valid')),
    color: WorkspaceColorSchema,
    /** Silences the notifications of its services. */
    muted: v.optional(v.boolean(), false),
    createdAt: v.pipe(v.string(), v.minLength(1), v.maxLength(64)),
  }),
  v.readonly(),
);
export type Workspace = v.InferOutput<typeof WorkspaceSchema>;
