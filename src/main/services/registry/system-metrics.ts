// Divides the load of all processes among the services that run them.
import type { SystemMetrics } from '../../../shared/app/system-metrics';

export type ProcessSample = { pid: number; cpuPercent: number; workingSetKB: number };

export type ProcessOwners = {
  /** The processes of each service; the first is the one of its page. */
  servicePids: ReadonlyMap<string, readonly number[]>;
  corePid: number;
};

type Load = { pid: number; cpuPercent: number; memoryKB: number };

const measured = (value: number) => (Number.isFinite(value) && value > 0 ? value : 0);
const oneDecimal = (value: number) => Math.round(value * 10) / 10;

const shown = ({ pid, cpuPercent, memoryKB }: Load) => ({
  pid,
  cpuPercent: oneDecimal(cpuPercent),
  memoryMB: oneDecimal(memoryKB / 1_024),
});

export function buildSystemMetrics(
  samples: readonly ProcessSample[],
  { servicePids, corePid }: ProcessOwners,
  sampledAt: Date,
): SystemMetrics {
  // Sites may share a process; the first service that lists it bears its load.
  const ownerByPid = new Map<number, string>();
  for (const [serviceId, pids] of servicePids) {
    for (const pid of pids) if (!ownerByPid.has(pid)) ownerByPid.set(pid, serviceId);
  }

  const app: Load = { pid: corePid, cpuPercent: 0, memoryKB: 0 };
  const loads = new Map<string, Load>();
  let processCount = 0;
  let totalKB = 0;
  for (const sample of samples) {
    const serviceId = ownerByPid.get(sample.pid);
    let load = app;
    if (serviceId === undefined) {
      processCount += 1;
    } else {
      load = loads.get(serviceId) ?? { pid: servicePids.get(serviceId)?.[0] ?? sample.pid, cpuPercent: 0, memoryKB: 0 };
      loads.set(serviceId, load);
    }
    load.cpuPercent += measured(sample.cpuPercent);
    load.memoryKB += measured(sample.workingSetKB);
    totalKB += measured(sample.workingSetKB);
  }

  return {
    app: { ...shown(app), processCount },
    services: [...loads]
      .sort(([idA, a], [idB, b]) => b.memoryKB - a.memoryKB || idA.localeCompare(idB))
      .map(([serviceId, load]) => ({ serviceId, ...shown(load) })),
    totalMemoryMB: oneDecimal(totalKB / 1_024),
    sampledAt: sampledAt.toISOString(),
  };
}
