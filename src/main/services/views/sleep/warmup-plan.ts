// Which services open in the background after the application has started.
import type { ServiceSleepPolicy } from '../../../../shared/services/service-options';

export type WarmupFacts = {
  id: string;
  isEnabled: boolean;
  lifecycle: 'chat' | 'ondemand';
  sleep: ServiceSleepPolicy;
};
export type WarmupPlan = {
  /** In the order in which they wake. */
  warm: string[];
  /** Opened only when they are used. */
  deferred: string[];
};

export const warmsAtStart = ({ lifecycle, sleep }: Pick<WarmupFacts, 'lifecycle' | 'sleep'>) =>
  lifecycle !== 'ondemand' || sleep === 'never';

/** `restoredId` is opened by being the active service. */
export function planWarmup(services: readonly WarmupFacts[], restoredId: string | null): WarmupPlan {
  const byId = new Map(services.map((service) => [service.id, service]));
  const waiting = [...byId.values()].filter(({ id, isEnabled }) => isEnabled && id !== restoredId);
  const warm = waiting.filter(warmsAtStart);
  const isOnDemand = ({ lifecycle }: WarmupFacts) => lifecycle === 'ondemand';
  return {
    warm: [...warm.filter((service) => !isOnDemand(service)), ...warm.filter(isOnDemand)].map(({ id }) => id),
    deferred: waiting.filter((service) => !warmsAtStart(service)).map(({ id }) => id),
  };
}
