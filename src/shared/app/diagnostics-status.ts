// Whether the anonymous diagnostics are on, and what waits to be sent.
export type DiagnosticsStatus = {
  readonly available: boolean;
  readonly enabled: boolean;
  /** Events that wait for their upload. */
  readonly queued: number;
  readonly lastUploadAt: string | null;
  /** From service type to the version of what automates its pages. */
  readonly selectors?: Readonly<Record<string, string>>;
  /** Crash dumps may hold messages of the built-in chat, so sharing them needs a consent of its own. */
  readonly minidumpsHoldChat?: boolean;
};
