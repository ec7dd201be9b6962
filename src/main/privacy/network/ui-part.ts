// What the main window's page asks and hears of the network profiles.
import { type Answering, requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { NetworkService } from './contract';

export function networkUiPart(network: NetworkService): UiPartsOf<'network'> {
  const answers: Answering<'network'> = { ...network, importWireguard: network.importWireguardDialog };
  return {
    network: {
      requests: requestsFrom('network', answers),
      events: { 'network:changed': network.onChange, 'network:statusChanged': network.onStatus },
    },
  };
}
