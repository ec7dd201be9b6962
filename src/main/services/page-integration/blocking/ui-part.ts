// What the main window's page asks and hears of ad blocking.
import { requestsFrom } from '../../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../../base/ui-parts/ui-parts';
import type { PrivacyService } from './privacy-service';

export const blockerUiPart = (blocker: Pick<PrivacyService, 'stats' | 'onStats'>): UiPartsOf<'privacy'> => ({
  privacy: { requests: requestsFrom('privacy', blocker), events: { 'privacy:statsChanged': blocker.onStats } },
});
