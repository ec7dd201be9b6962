// The ways in which one attempt at a link can end.
export type ConnectFailure = 'proxy' | 'proxy_auth' | 'tls';

export type SocketEnd =
  | { readonly kind: 'close'; readonly code: number; readonly reason: string }
  /** The hub answered with an ordinary response instead of the upgrade. */
  | {
      readonly kind: 'http';
      readonly status: number;
      readonly retryAfter: string | null;
      readonly errorCode: string | null;
    }
  /** It never opened. */
  | { readonly kind: 'failed'; readonly message: string; readonly reason?: ConnectFailure | null }
  | { readonly kind: 'watchdog' | 'hello_timeout' };

/** For the log, which hides any field that is named "code". */
export function describeEnd(end: SocketEnd) {
  const { kind } = end;
  if (kind === 'close') return { kind, closeCode: end.code, reason: end.reason.slice(0, 80) };
  if (kind === 'http') return { kind, status: end.status, errorCode: end.errorCode };
  return kind === 'failed' ? { kind, message: end.message.slice(0, 160) } : { kind };
}
