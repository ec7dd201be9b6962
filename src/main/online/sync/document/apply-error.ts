// A record from elsewhere that cannot be written here.
import { isRecord } from '../../../../shared/base/identifiers';

export class ApplyError extends Error {
  override readonly name = 'ApplyError';

  constructor(readonly code: 'in_call' | 'invalid_profile' | 'invalid_service' | 'invalid_workspace' | 'not_found') {
    super(`penerapan gagal: ${code}`);
  }
}

/** All that is logged of a failure: its message may hold a name or an address. */
export function errorCode(error: unknown): string {
  if (isRecord(error) && typeof error.code === 'string') return error.code;
  return error instanceof Error ? error.name : 'unknown';
}
