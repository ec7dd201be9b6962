// What a user may read of an error that reached the page.

import { clipCodePoints } from '../../../shared/base/cut-text';
import { parseTransferError } from '../../../shared/online/transfer-contract';

const MAX_CHARS = 240;
const ERROR_NAMES = /^(?:[A-Za-z]*Error:\s*)+/;

export function cleanErrorText(error: unknown): string {
  const transferError = parseTransferError(error);
  if (transferError) return clipCodePoints(transferError.message, MAX_CHARS);
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : '';
  return clipCodePoints(text.replace(ERROR_NAMES, ''), MAX_CHARS);
}
