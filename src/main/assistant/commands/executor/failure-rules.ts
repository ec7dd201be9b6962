// Decides which code and text a failed execution answers. Only an `AutomationError` speaks for itself.
import { isRecord } from '../../../../shared/base/identifiers';
import type { AutomationTextKey } from '../../automation/error-texts';
import { AutomationError, isAbortLike, isAutomationError, PageGoneError } from '../../automation/errors';

const VIEW_ERRORS = new Map<unknown, [code: string, text: AutomationTextKey]>([
  ['service_not_found', ['service_not_found', 'serviceGone']],
  ['removed', ['service_not_found', 'serviceGone']],
  ['service_disabled', ['service_not_found', 'serviceOff']],
  ['transfer_in_progress', ['transfer_in_progress', 'serviceMoving']],
  ['unknown_type', ['unsupported', 'typeUnknown']],
  ['timeout', ['timeout', 'pageLate']],
  ['load_failed', ['failed', 'pageOffline']],
  ['crashed', ['failed', 'pageCrashed']],
  ['not_ready', ['failed', 'appNotReady']],
  ['off_host', ['failed', 'pageElsewhere']],
]);

/** Why a view did not get ready; null for a failure that nobody foresaw. */
export function resolveViewError(error: unknown): AutomationError | null {
  const known = VIEW_ERRORS.get(isRecord(error) ? error['code'] : null);
  return known ? new AutomationError(...known) : null;
}

/** Null for a failure that nobody foresaw. */
export function resolveFailure(error: unknown, signal: AbortSignal): AutomationError | null {
  if (isAutomationError(error)) return error;
  if (!signal.aborted && error instanceof PageGoneError) return new AutomationError('failed', 'pageGone');
  if (!signal.aborted && !isAbortLike(error)) return null;
  if (isAutomationError(signal.reason)) return signal.reason;
  const isTimeOut = isRecord(error) && error['name'] === 'TimeoutError';
  return isTimeOut ? new AutomationError('timeout', 'timeUp') : new AutomationError('interrupted', 'stopped');
}

/** For the log: what a page has said may be somebody's message. */
export const codeOf = (error: unknown) =>
  isAutomationError(error) ? error.code : error instanceof Error ? error.name : 'unknown';
