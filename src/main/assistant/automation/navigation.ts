// Takes a service's page to an address, without leaving the keyboard focus there.
import type { Page } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { systemTimers } from '../../base/timing/timers';
import { automationText } from './error-texts';
import { AutomationError, throwIfAborted } from './errors';
import { withTimeout } from './waits';

/** A newer navigation has replaced this one. */
export const ERR_ABORTED = -3;

export type NavigateOptions = { timeoutMs: number; signal?: AbortSignal };
export type FocusRules = {
  /** Whether this view may have the keyboard now; never, when left out. */
  canStealFocus?: () => boolean;
  focusedPage?: () => Page | null;
  restoreFocus?: () => void;
  /** The person talks there, and another document would end that. */
  isInCall?: () => boolean;
};

export function isFragmentNavigation(from: string, to: string): boolean {
  if (!URL.canParse(from) || !URL.canParse(to) || !to.includes('#')) return false;
  const withoutFragment = (address: string) => new URL(address).href.split('#')[0];
  return withoutFragment(from) === withoutFragment(to);
}

export async function navigate(page: Page, url: string, options: NavigateOptions, rules: FocusRules) {
  if (isFragmentNavigation(page.url, url)) return load(page, url, options, true);
  if (rules.isInCall?.()) throw new AutomationError('failed', 'callGoesOn');
  const giveFocusBack = noteFocus(page, rules);
  try {
    await load(page, url, options, false);
  } finally {
    giveFocusBack();
    systemTimers.after(300, giveFocusBack); // the new page may take the focus a moment after its load
  }
}

function noteFocus(page: Page, { canStealFocus, focusedPage, restoreFocus }: FocusRules) {
  const holder = attempt(
    () => focusedPage?.(),
    () => undefined,
  );
  return () => {
    if (page.isDestroyed || !page.isFocused || canStealFocus?.()) return;
    if (holder === null) restoreFocus?.();
    else if (holder && holder !== page && !holder.isDestroyed) holder.focus();
  };
}

async function load(page: Page, url: string, { timeoutMs, signal }: NavigateOptions, isSameDocument: boolean) {
  throwIfAborted(signal);
  const listeners = createEndings();
  const loaded = new Promise<void>((resolve, reject) => {
    const gone = () => reject(new AutomationError('failed', 'pageEnded'));
    listeners.add(page.onLoadFinished(resolve));
    listeners.add(page.onProcessGone(gone));
    listeners.add(page.onDestroyed(gone));
    listeners.add(
      page.onLoadFailed(({ code, description, isMainFrame }) => {
        if (!isMainFrame || code === ERR_ABORTED) return;
        const reason = description.slice(0, 80);
        reject(new AutomationError('failed', (lang) => automationText(lang, 'pageFailed', { reason })));
      }),
    );
    if (isSameDocument) {
      listeners.add(page.onNavigatedInPage(({ isMainFrame }) => isMainFrame && resolve()));
      listeners.add(systemTimers.after(Math.min(1_500, timeoutMs / 2), resolve)); // it may raise no event at all
    }
    // The events decide: for a new fragment this never answers, and fails when the next load replaces it.
    page.load(url).catch(() => {});
  });
  try {
    const tooLate = () => new AutomationError('timeout', 'pageNotFinished');
    await withTimeout(loaded, timeoutMs, signal, tooLate);
  } finally {
    listeners.endAll();
  }
}
