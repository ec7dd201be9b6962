// What the main window's page asks and hears of the link to the hub.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { HubClient } from './contract';

export const hubUiPart = (hub: HubClient): UiPartsOf<'hub'> => ({
  hub: { requests: requestsFrom('hub', hub), events: { 'hub:statusChanged': hub.onChange } },
});
