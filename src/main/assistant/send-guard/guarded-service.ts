// What the send guard reads of a service.
import type { ServiceInstance } from '../../../shared/services/service';

export type GuardedService = Pick<ServiceInstance, 'id' | 'type' | 'name' | 'ai' | 'web' | 'guard'>;
