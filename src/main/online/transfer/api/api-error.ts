// The one failure of the transfer's endpoints.
import { errName } from '../../../../shared/base/error-name';

export class ApiError extends Error {
  override readonly name = 'ApiError';

  constructor(
    /** 0 without a usable answer. */
    readonly status: number,
    readonly code: string,
    message: string,
    readonly retryAfterS: number | null = null,
  ) {
    super(message);
  }

  /** An aborted request counts too: ask for cancellation first. */
  get transient() {
    return this.status === 0 ? this.code !== 'signed_out' : this.status === 429 || this.status >= 500;
  }
}

export const isTransient = (error: unknown): error is ApiError => error instanceof ApiError && error.transient;
export const hasStatus = (error: unknown, ...statuses: number[]) =>
  error instanceof ApiError && statuses.includes(error.status);

/** All that the log may hold of a failure. */
export const apiErrorMeta = (error: unknown) =>
  error instanceof ApiError ? { status: error.status, errorCode: error.code } : { errName: errName(error) };
