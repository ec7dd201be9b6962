// A request that is turned down. Whoever throws it, the caller gets the one error envelope.
export type RefusalExtras = { details?: Record<string, unknown>; retryAfterS?: number };

export class Refusal extends Error {
  override name = 'Refusal';

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly extras: RefusalExtras = {},
  ) {
    super(message);
  }

  get headers(): Record<string, string> {
    const { retryAfterS } = this.extras;
    return {
      'Content-Type': 'application/json',
      ...(this.status === 401 && { 'WWW-Authenticate': 'Bearer' }),
      ...(retryAfterS !== undefined && { 'Retry-After': String(retryAfterS) }),
    };
  }

  get body() {
    return JSON.stringify({ error: { code: this.code, message: this.message, details: this.extras.details } });
  }
}

export const notFound = () => new Refusal(404, 'not_found', 'There is no such thing here.');
export const accountSuspended = () => new Refusal(403, 'account_suspended', 'This account is suspended.');

export const tokenRefused = (token: string | null) =>
  token === null
    ? new Refusal(401, 'missing_token', 'A bearer token is needed.')
    : new Refusal(401, 'invalid_token', 'This token is not valid.');
