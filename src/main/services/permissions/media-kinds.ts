// The two devices that a person grants one by one, and what stored answers mean for a request.
export const MEDIA_PERMISSION_KINDS = ['audio', 'video'] as const;
export type MediaKind = (typeof MEDIA_PERMISSION_KINDS)[number];
export type MediaKinds = Readonly<Record<MediaKind, boolean>>;
export type MediaKindChoice = MediaKind | 'all';

const isMediaKind = (value: string): value is MediaKind => MEDIA_PERMISSION_KINDS.some((kind) => kind === value);

export const kindsOf = (choice: MediaKindChoice): readonly MediaKind[] =>
  choice === 'all' ? MEDIA_PERMISSION_KINDS : [choice];

/** Null: nothing was asked for, or something that is neither. */
export function parseMediaKinds(requested: readonly string[]): readonly MediaKind[] | null {
  if (requested.length === 0 || !requested.every(isMediaKind)) return null;
  return MEDIA_PERMISSION_KINDS.filter((kind) => requested.includes(kind));
}

export type MediaAnswers = { granted: MediaKinds; denied: MediaKinds; requested: readonly string[] };

export function decideMediaPermission({ granted, denied, requested }: MediaAnswers): 'allow' | 'deny' | 'ask' {
  const kinds = parseMediaKinds(requested);
  if (!kinds || kinds.some((kind) => denied[kind])) return 'deny';
  return kinds.every((kind) => granted[kind]) ? 'allow' : 'ask';
}
