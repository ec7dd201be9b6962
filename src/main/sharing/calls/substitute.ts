// Without call detection nobody notices that a service rings.
import type { Lang } from '../../../shared/base/language';
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';

const UNAVAILABLE = {
  id: 'Notifikasi panggilan belum tersedia di versi aplikasi ini.',
  en: 'Call notifications are not available in this version of the app.',
};

const ignore = () => {};

/**
 * `refuseWith` receives `lang` itself, not its result, so creating the substitute reads no
 * language.
 */
export const createCallsSubstitute = ({ lang }: { lang: () => Lang }) =>
  markSubstitute({
    // A new object and list for each call, so a caller that changes its answer leaves the next one
    // untouched.
    status: () => ({ available: false, enabled: false, calls: [] }),
    onChange: neverCalls,
    open: refuseWith(lang, UNAVAILABLE),

    handleServiceMedia: ignore,
    observeNotification: ignore,
    observeNotificationClose: ignore,
    hubSnapshot: () => [],
    onHubSnapshot: neverCalls,
    inCall: () => false,
    capturing: () => false,

    start: ignore,
    // Async, unlike `start`, so that a caller can await it or chain on it.
    stop: async () => {},
  });
