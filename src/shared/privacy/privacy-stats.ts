// What the ad and tracker blocker has stopped since the application started.
export type FilterListInfo = {
  readonly id: string;
  readonly name: string;
  readonly kind: 'ads' | 'trackers';
  readonly homepage: string;
  readonly license: string;
  readonly version: string | null;
};

export type PrivacyStats = {
  readonly blockedByService: Readonly<Record<string, number>>;
  readonly totalBlocked: number;
  readonly listsVersion: string | null;
  readonly rules?: number;
  readonly lists?: readonly FilterListInfo[];
};
