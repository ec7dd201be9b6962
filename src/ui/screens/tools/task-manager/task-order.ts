// The order of the services in the task manager: the largest first, but without rows that jump at every reading.
import type { SystemMetrics } from '../../../../shared/app/system-metrics';

/** Rows whose memory lies in the same step keep their places. */
const STEP_MB = 32;

export type MeasuredServices = SystemMetrics['services'];

/** `ids` in the order of the sidebar; `previous` is the order of the last reading. */
export function decideTaskOrder(
  ids: readonly string[],
  measured: MeasuredServices,
  previous: readonly string[],
): string[] {
  const memoryOf = new Map(measured.map(({ serviceId, memoryMB }) => [serviceId, memoryMB]));
  const stepOf = (id: string) => Math.floor((memoryOf.get(id) ?? -1) / STEP_MB); // without a figure: after all others
  const known = previous.filter((id) => ids.includes(id));
  const added = ids.filter((id) => !previous.includes(id));
  return [...known, ...added].sort((a, b) => stepOf(b) - stepOf(a)); // the sort keeps equals in their order
}
