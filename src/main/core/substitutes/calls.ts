// Without call detection nobody notices that a service rings.
import type { Lang } from '../../../shared/base/language';
import { markSubstitute, neverCalls } from './substitute';
import { refuseWith } from './unavailable';

const ignore = () => {};

export const createCallsSubstitute = ({ lang }: { lang: () => Lang }) =>
  markSubstitute({
    status: () => ({ available: false, enabled: false, calls: [] }),
    onChange: neverCalls,
    open: refuseWith(lang, 'calls'),

    handleServiceMedia: ignore,
    observeNotification: ignore,
    observeNotificationClose: ignore,
    hubSnapshot: () => [],
    onHubSnapshot: neverCalls,
    inCall: () => false,
    capturing: () => false,

    start: ignore,
    stop: async () => {},
  });
