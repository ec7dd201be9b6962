// Finds the services whose notifications are no longer held back.
import type { ServiceInstance } from '../../../shared/services/service';

/** A time that cannot be read has expired too. */
export const expiredSnoozes = (
  services: readonly Pick<ServiceInstance, 'id' | 'snoozeUntil'>[],
  nowMs: number,
): string[] =>
  services.filter(({ snoozeUntil }) => snoozeUntil !== null && !(Date.parse(snoozeUntil) > nowMs)).map(({ id }) => id);
