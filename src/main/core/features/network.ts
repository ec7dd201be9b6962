// Gives the network profiles a place in the application.
import type { NetworkService } from '../../privacy/network/contract';
import { createNetworkSubstitute } from '../../privacy/network/substitute';
import { networkUiPart } from '../../privacy/network/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireNetwork({ lang }: FeatureDeps): Feature<NetworkService, 'network'> {
  const network = createNetworkSubstitute({ lang });
  return { service: network, ui: networkUiPart(network) };
}
