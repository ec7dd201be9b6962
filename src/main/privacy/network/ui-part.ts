// What the main window's page asks and hears of the network profiles.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { NetworkService } from './contract';

export const networkUiPart = (network: NetworkService): UiPartsOf<'network'> => ({
  network: {
    requests: requestsFrom('network', network),
    events: { 'network:changed': network.onChange, 'network:statusChanged': network.onStatusChange },
  },
});
