// Knows of each page of a service, and of its popups, what it captures, sends and plays.
import type { Page } from '../../../../host/api';
import { createEndings } from '../../../../shared/base/endings';
import type { ServiceMediaMessage } from '../../../../shared/services/page-message-schemas';
import { isCallPopupUrl } from '../evidence/call-windows';

/**
 * Keeps, for each open page and popup of a service, the latest counts of what it captures, sends
 * and is connected to, and sums them up per service. Pages enter through watch or their first
 * report, and leave when destroyed, forgotten or stopped. Every event of a page ends in onChange,
 * after which the owner asks for the levels again. A new document, a failed load or a dead process
 * sets the page's counts back to zero.
 */
export type WatchablePage = Pick<
  Page,
  | 'url'
  | 'isAudible'
  | 'isDestroyed'
  | 'onDestroyed'
  | 'onProcessGone'
  | 'onCommitted'
  | 'onLoadFailed'
  | 'onNavigatedInPage'
  | 'onAudibleChanged'
>;
type Counts = { mic: number; cam: number; connected: number; sending: number };
type WatchedPage = { readonly serviceId: string; readonly isPopup: boolean; counts: Counts; end: () => void };

/**
 * Shared by all pages as the starting value; counts are always replaced by a new object, never
 * altered in place.
 */
const NONE: Counts = { mic: 0, cam: 0, connected: 0, sending: 0 };

export type WatchedPagesDeps = {
  /** Null for a service whose pages may use neither camera nor microphone: nobody can call there. */
  callableType(serviceId: string): string | null;
  onChange(serviceId: string): void;
  /** The service's own page shows another document, or none. */
  onPageLost(serviceId: string): void;
};

export function createWatchedPages({ callableType, onChange, onPageLost }: WatchedPagesDeps) {
  // Keyed by the page object itself, so one page has one entry and belongs to one service.
  const pages = new Map<WatchablePage, WatchedPage>();
  const of = (serviceId: string) => [...pages].filter(([, watched]) => watched.serviceId === serviceId);

  function watch(serviceId: string, page: WatchablePage, isPopup: boolean): WatchedPage | null {
    const known = pages.get(page);
    // Watching again is harmless and adds no second set of listeners. A page already held by
    // another service is refused.
    if (known) return known.serviceId === serviceId ? known : null;
    if (page.isDestroyed || callableType(serviceId) === null) return null;

    const changed = () => onChange(serviceId);
    /** A new document reports from zero. */
    function startOver() {
      watched.counts = NONE;
      // A popup that moves on does not mean that the service's own page was lost.
      if (!isPopup) onPageLost(serviceId);
      changed();
    }
    // These handlers use "watched", which is declared only below. That works because they run
    // later; an event fired during subscription would hit it too early.
    const ends = createEndings([
      page.onAudibleChanged(changed),
      page.onNavigatedInPage(changed),
      page.onCommitted(startOver),
      page.onLoadFailed(({ isMainFrame }) => isMainFrame && startOver()), // an error page has taken its place
      page.onProcessGone(startOver),
      page.onDestroyed(() => {
        // Removed first, so that the levels asked for in answer to startOver no longer include the
        // dead page.
        watched.end();
        startOver();
      }),
    ]);
    const watched: WatchedPage = {
      serviceId,
      isPopup,
      counts: NONE,
      end() {
        pages.delete(page);
        ends.endAll();
      },
    };
    pages.set(page, watched);
    // The page may already be audible or a call popup when watching begins.
    changed();
    return watched;
  }

  return Object.freeze({
    watch: (serviceId: string, page: WatchablePage, isPopup: boolean) => void watch(serviceId, page, isPopup),

    report(serviceId: string, page: WatchablePage, isPopup: boolean, message: ServiceMediaMessage) {
      // A report may arrive before the page was announced, so it also starts the watching.
      const watched = watch(serviceId, page, isPopup);
      if (!watched) return;
      const { k: _kind, ...news } = message;
      // Fields that the message leaves out keep their value: mic 1 after connected 1 leaves both
      // at 1. The tag k is taken out so that it does not end up among the counts.
      watched.counts = { ...watched.counts, ...news };
      onChange(serviceId);
    },

    /** Over all pages of the service. */
    levels(serviceId: string) {
      const own = of(serviceId);
      // Asked again each time, as the service may have lost its permissions since the page was
      // first watched.
      const type = callableType(serviceId);
      return {
        pc: own.some(([, { counts }]) => counts.sending > 0),
        /** Also of somebody who only listens. */
        isConnected: own.some(([, { counts }]) => counts.connected > 0),
        mic: own.some(([, { counts }]) => counts.mic > 0),
        video: own.some(([, { counts }]) => counts.cam > 0),
        audible: own.some(([page]) => page.isAudible),
        hasCallPopup: type !== null && own.some(([page, { isPopup }]) => isPopup && isCallPopupUrl(type, page.url)),
      };
    },
    watchedServices: () => [...new Set([...pages.values()].map(({ serviceId }) => serviceId))],
    /** A page captures or is connected. */
    isCapturing: () => [...pages.values()].some(({ counts }) => counts.mic + counts.cam + counts.connected > 0),

    // Ends the listening without calling onChange, so whoever calls this must bring its own view
    // up to date.
    forget(serviceId: string) {
      for (const [, watched] of of(serviceId)) watched.end();
    },
    stop() {
      for (const watched of [...pages.values()]) watched.end();
    },
  });
}
