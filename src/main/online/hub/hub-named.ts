// Which services the hub may hear of at all.
import { HUB_NAME_PATTERN } from '../../../shared/base/identifiers';
import type { ServiceInstance } from '../../../shared/services/service';

export const isHubNamed = ({ id, type }: Pick<ServiceInstance, 'id' | 'type'>) =>
  HUB_NAME_PATTERN.test(id) && HUB_NAME_PATTERN.test(type);
