// Where the application's own update stands.
export type UpdateState =
  'disabled' | 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'not-available' | 'error';

export type RemoteUpdateRequest = {
  readonly install: 'ask' | 'when_idle';
  readonly requestedAt: string;
  readonly countdownUntil: string | null;
};

/** The page starts with the first four fields; the core sends all of them. */
export type UpdateStatus = {
  readonly state: UpdateState;
  readonly version: string | null;
  /** In percent, while downloading. */
  readonly progress: number | null;
  /** In the user's language. */
  readonly error: string | null;
  readonly errorCode?: string | null;
  readonly disabledReason?: string | null;
  readonly seenVersion?: string | null;
  readonly notifiedVersion?: string | null;
  readonly mandatory?: boolean;
  readonly requiredVersion?: string | null;
  readonly lastCheckAt?: string | null;
  readonly lastCheckReason?: string | null;
  readonly snoozedUntil?: string | null;
  readonly justUpdatedFrom?: string | null;
  readonly remoteRequest?: RemoteUpdateRequest | null;
  readonly rejected?: { readonly version: string; readonly reason: string; readonly at: string } | null;
  readonly channel?: 'latest' | 'beta';
};
