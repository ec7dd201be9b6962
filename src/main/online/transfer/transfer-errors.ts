// Gives every failure of a transfer one of the codes that the user can be told about.
import { CoreError } from '../../../shared/base/core-error';
import {
  encodeTransferError,
  type TransferError,
  type TransferErrorCode,
} from '../../../shared/online/transfer-contract';
import type { TextParams } from '../../base/texts/text-lookup';
import { ApiError } from './api/api-error';
import { CanceledError } from './cancellation';
import { PackageError, TooLargeError } from './package/package-errors';
import type { TransferText, TransferTextKey } from './transfer-texts';

/** It brings a text of its own. */
export class LocalizedFailure extends Error {
  override readonly name = 'LocalizedFailure';

  constructor(
    readonly code: TransferErrorCode,
    text: string,
  ) {
    super(text);
  }
}

const PASSED_ON = [
  'signed_out',
  'peer_not_found',
  'peer_key_missing',
  'peer_key_changed',
  'transfer_too_large',
  'quota_exceeded',
  'transfer_storage_full',
  'transfer_expired',
  'offline',
] as const;
const API_CODES = new Map<string, TransferErrorCode>([
  ...PASSED_ON.map((code) => [code, code] as const),
  ['invalid_token', 'signed_out'],
  ['missing_token', 'signed_out'],
  ['timeout', 'offline'],
  ['aborted', 'canceled'],
  ['transfer_conflict', 'canceled'], // the other side has closed it
]);

export function errorCodeOf(failure: unknown): TransferErrorCode {
  if (failure instanceof ApiError) {
    if (failure.status === 410) return 'transfer_expired';
    return API_CODES.get(failure.code) ?? ([502, 503, 504].includes(failure.status) ? 'offline' : 'unknown');
  }
  if (failure instanceof PackageError) return failure.reason;
  if (failure instanceof TooLargeError) return 'transfer_too_large';
  if (failure instanceof CanceledError) return 'canceled';
  if (failure instanceof LocalizedFailure) return failure.code;
  return (failure as NodeJS.ErrnoException | null)?.code === 'ENOSPC' ? 'disk_full' : 'unknown';
}

export const errorFor = (text: TransferText, code: TransferErrorCode): TransferError => ({
  code,
  message: text(`err.${code}`),
});

export const errorOf = (text: TransferText, failure: unknown): TransferError =>
  failure instanceof LocalizedFailure
    ? { code: failure.code, message: failure.message }
    : errorFor(text, errorCodeOf(failure));

/** A refusal whose code the page can read. */
export const transferError = (text: TransferText, code: TransferErrorCode, coreCode = 'forbidden') =>
  new CoreError(coreCode, encodeTransferError(errorFor(text, code)));

/** For a request of the user's that the server did not carry out. */
export const requestError = (text: TransferText, failure: unknown) =>
  transferError(text, errorCodeOf(failure), 'load_failed');

export const coreError = (text: TransferText, code: string, key: TransferTextKey, params?: TextParams) =>
  new CoreError(code, text(key, params));
