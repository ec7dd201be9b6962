// What a request to the account API comes to. Its clients never throw and never try again by themselves.
export type ApiFailure =
  /** Also a redirect, silence, and a body that breaks off. */
  | { ok: false; kind: 'network'; message: string }
  | { ok: false; kind: 'bad_response'; status: number }
  | {
      ok: false;
      kind: 'http';
      status: number;
      code: string | null;
      details: Record<string, unknown> | null;
      retryAfterMs: number | null;
    };

export type ApiResult<Data> = { ok: true; status: number; data: Data; serverDateMs: number | null } | ApiFailure;
