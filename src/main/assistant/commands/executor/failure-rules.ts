// Decides which code and text a failed execution answers. Only an `AutomationError` speaks for itself.
import { isRecord } from '../../../../shared/base/identifiers';
import { AutomationError, isAbortLike, isAutomationError, PageGoneError } from '../../automation/errors';

const VIEW_ERRORS = new Map<unknown, [code: string, message: string]>([
  ['service_not_found', ['service_not_found', 'layanan tidak ada lagi']],
  ['removed', ['service_not_found', 'layanan tidak ada lagi']],
  ['service_disabled', ['service_not_found', 'layanan tersebut sedang dinonaktifkan pengguna']],
  ['unknown_type', ['unsupported', 'tipe layanan tidak dikenal']],
  ['timeout', ['timeout', 'halaman layanan tidak selesai dimuat dalam batas waktu']],
  ['load_failed', ['failed', 'halaman layanan gagal dimuat (periksa koneksi internet)']],
  ['crashed', ['failed', 'halaman layanan berhenti (crash)']],
  ['not_ready', ['failed', 'aplikasi belum siap']],
  ['off_host', ['failed', 'layanan sedang menampilkan halaman di luar layanannya (mis. login)']],
]);

/** Why a view did not get ready; null for a failure that nobody foresaw. */
export function resolveViewError(error: unknown): AutomationError | null {
  const known = VIEW_ERRORS.get(isRecord(error) ? error['code'] : null);
  return known ? new AutomationError(...known) : null;
}

/** Null for a failure that nobody foresaw. */
export function resolveFailure(error: unknown, signal: AbortSignal): AutomationError | null {
  if (isAutomationError(error)) return error;
  if (!signal.aborted && error instanceof PageGoneError) return new AutomationError('failed', error.message);
  if (!signal.aborted && !isAbortLike(error)) return null;
  if (isAutomationError(signal.reason)) return signal.reason;
  const isTimeOut = isRecord(error) && error['name'] === 'TimeoutError';
  return isTimeOut
    ? new AutomationError('timeout', 'batas waktu habis')
    : new AutomationError('interrupted', 'eksekusi dihentikan');
}

/** For the log: what a page has said may be somebody's message. */
export const codeOf = (error: unknown) =>
  isAutomationError(error) ? error.code : error instanceof Error ? error.name : 'unknown';
