// What a user may read of an error that reached the page.

import { clipCodePoints } from '../../../shared/base/cut-text';
import { parseTransferError } from '../../../shared/online/transfer-contract';

const MAX_CHARS = 240;
// Put before the core's own words by the browser's messages between processes.
const BRIDGE_PREFIX = /^Error invoking remote method '[^']*':\s*/;
const ERROR_NAMES = /^(?:[A-Za-z]*Error:\s*)+/;

export function cleanErrorText(error: unknown): string {
  const transferError = parseTransferError(error);
  if (transferError) return clipCodePoints(transferError.message, MAX_CHARS);
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : '';
  return clipCodePoints(text.replace(BRIDGE_PREFIX, '').replace(ERROR_NAMES, ''), MAX_CHARS);
}

/** The core does not know the request, or has nothing behind it yet. */
export const isUnavailableError = (error: unknown): boolean =>
  /saluran tidak dikenal|no handler registered|not_implemented/i.test(String(error));
