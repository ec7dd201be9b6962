// Tells the core's log about errors of the page, at most one a second.

import { shortenText } from '../../../shared/base/cut-text';
import { UI_ERROR_LIMITS, type UiErrorReport, type UiErrorSource } from '../../../shared/bridge/ui-error-report';
import { getBridge, hasBridge } from './bridge';

const MIN_GAP_MS = 1_000;
let lastSentAt = Number.NEGATIVE_INFINITY;

function describeError(error: unknown): { message: string; stack?: string } {
  if (error instanceof Error) {
    const message = error.message || error.name || 'Error';
    return error.stack ? { message, stack: error.stack } : { message };
  }
  // What was thrown may hold the user's own data, so only its type is told.
  return { message: typeof error === 'string' ? error : `non-Error: ${typeof error}` };
}

/** Answers whether the report was sent. Never throws: it runs where something has already gone wrong. */
export function reportUiError(source: UiErrorSource, error: unknown, componentStack?: string, now = performance.now()) {
  try {
    if (now - lastSentAt < MIN_GAP_MS || !hasBridge()) return false;
    const { message, stack = componentStack?.trim() } = describeError(error);
    const report: UiErrorReport = {
      source,
      message: shortenText(message, UI_ERROR_LIMITS.messageMax),
      ...(stack && { stack: shortenText(stack, UI_ERROR_LIMITS.stackMax) }),
    };
    getBridge().send('ui:logError', report);
    lastSentAt = now;
    return true;
  } catch {
    return false;
  }
}

/** Answers the function that ends it. */
export function installErrorReporting(target: Window = window) {
  const onError = ({ error, message }: ErrorEvent) => void reportUiError('window', error ?? message);
  const onRejection = ({ reason }: PromiseRejectionEvent) => void reportUiError('promise', reason);
  target.addEventListener('error', onError);
  target.addEventListener('unhandledrejection', onRejection);
  return () => {
    target.removeEventListener('error', onError);
    target.removeEventListener('unhandledrejection', onRejection);
  };
}
