// What the application's processes use: the core, the browser, and all that the browser has started.
import { readdirSync, readFileSync } from 'node:fs';
import { freemem, totalmem, uptime } from 'node:os';
import type { ProcessMetric, SystemMemory } from '../../api';
import { attempt } from '../../attempt';
import type { ReportError } from '../../events';

type ProcessFact = {
  processId: number;
  parentId: number;
  cpuMs: number;
  ageMs: number;
  workingSetKiB: number;
  type: string;
};

const TICK_MS = 10; // Linux counts processor time in hundredths of a second
const PAGE_KIB = 4;
const TYPES: Record<string, string> = { renderer: 'Page', 'gpu-process': 'GPU', utility: 'Utility', zygote: 'Utility' };

export type ProcessListDeps = { browserProcessId: () => number; report: ReportError };

export function createProcessList({ browserProcessId, report }: ProcessListDeps) {
  let last = { at: 0, cpuMs: new Map<number, number>() };

  return Object.freeze({
    read(): ProcessMetric[] {
      const now = performance.now();
      const facts = listProcesses();
      const members = new Set([browserProcessId()]);
      // Parents come before their children in most lists, but not in all: two rounds find every level there is.
      for (let round = 0; round < 3; round++) {
        for (const { processId, parentId } of facts) if (members.has(parentId)) members.add(processId);
      }
      members.add(process.pid);
      members.delete(0);
      /** Since the last reading, or since it began. */
      const cpuPercent = ({ processId, cpuMs, ageMs }: ProcessFact) => {
        const before = last.cpuMs.get(processId) ?? Number.POSITIVE_INFINITY;
        const isNew = before > cpuMs; // the number may have belonged to another process
        const usedMs = isNew ? cpuMs : cpuMs - before;
        return (usedMs / (isNew ? Math.max(ageMs, 1_000) : Math.max(now - last.at, 1))) * 100;
      };
      const metrics = facts
        .filter(({ processId }) => members.has(processId))
        .map((fact) => ({
          processId: fact.processId,
          type: fact.processId === process.pid ? 'Core' : fact.processId === browserProcessId() ? 'Browser' : fact.type,
          cpuPercent: cpuPercent(fact),
          workingSetKiB: fact.workingSetKiB,
        }));
      last = { at: now, cpuMs: new Map(facts.map(({ processId, cpuMs }) => [processId, cpuMs])) };
      return metrics;
    },
    /** All that this process has started, at once: what they have not written yet stays unwritten. */
    killChildren() {
      for (const { processId, parentId } of listProcesses())
        if (parentId === process.pid) attempt(() => process.kill(processId, 'SIGKILL'), report);
    },
  });
}

function listProcesses(): ProcessFact[] {
  if (process.platform !== 'linux') {
    const { rss } = process.memoryUsage();
    const { user, system } = process.cpuUsage();
    return [
      {
        processId: process.pid,
        parentId: 0,
        cpuMs: (user + system) / 1_000,
        ageMs: process.uptime() * 1_000,
        workingSetKiB: rss / 1_024,
        type: 'Core',
      },
    ];
  }
  const facts: ProcessFact[] = [];
  const systemMs = uptime() * 1_000;
  for (const name of readdirSync('/proc')) {
    if (!/^\d+$/.test(name)) continue;
    try {
      const text = readFileSync(`/proc/${name}/stat`, 'utf8');
      const fields = text.slice(text.lastIndexOf(')') + 2).split(' ');
      const command = readFileSync(`/proc/${name}/cmdline`, 'utf8');
      facts.push({
        processId: Number(name),
        parentId: Number(fields[1]),
        cpuMs: (Number(fields[11]) + Number(fields[12])) * TICK_MS,
        ageMs: systemMs - Number(fields[19]) * TICK_MS,
        workingSetKiB: Number(fields[21]) * PAGE_KIB,
        type: TYPES[command.match(/--type=([\w-]+)/)?.[1] ?? ''] ?? 'Utility',
      });
    } catch {
      // it has just ended
    }
  }
  return facts;
}

export function readSystemMemory(): SystemMemory {
  const common = { totalKiB: Math.round(totalmem() / 1_024), freeKiB: Math.round(freemem() / 1_024) };
  if (process.platform !== 'linux') return common;
  const available = readFileSync('/proc/meminfo', 'utf8').match(/^MemAvailable:\s+(\d+)/m)?.[1];
  return available === undefined ? common : { ...common, availableKiB: Number(available) };
}
