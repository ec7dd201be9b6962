// What the application's processes use: the core, the browser, and all that the browser has started.
import { readdirSync, readFileSync } from 'node:fs';
import { freemem, totalmem } from 'node:os';
import type { ProcessMetric, SystemMemory } from '../api';

type ProcessFact = { processId: number; parentId: number; cpuMs: number; workingSetKiB: number; type: string };

const TICK_MS = 10; // Linux counts processor time in hundredths of a second
const PAGE_KIB = 4;
const TYPES: Record<string, string> = { renderer: 'Page', 'gpu-process': 'GPU', utility: 'Utility', zygote: 'Utility' };

export function createProcessList({ browserProcessId }: { browserProcessId: () => number }) {
  let last = { at: performance.now(), cpuMs: new Map<number, number>() };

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
      const elapsedMs = Math.max(1, now - last.at);
      const metrics = facts
        .filter(({ processId }) => members.has(processId))
        .map(({ processId, cpuMs, workingSetKiB, type }) => ({
          processId,
          type: processId === process.pid ? 'Core' : processId === browserProcessId() ? 'Browser' : type,
          cpuPercent: ((cpuMs - (last.cpuMs.get(processId) ?? cpuMs)) / elapsedMs) * 100,
          workingSetKiB,
        }));
      last = { at: now, cpuMs: new Map(facts.map(({ processId, cpuMs }) => [processId, cpuMs])) };
      return metrics;
    },
  });
}

function listProcesses(): ProcessFact[] {
  if (process.platform !== 'linux') {
    const { rss } = process.memoryUsage();
    const { user, system } = process.cpuUsage();
    return [
      { processId: process.pid, parentId: 0, cpuMs: (user + system) / 1_000, workingSetKiB: rss / 1_024, type: 'Core' },
    ];
  }
  const facts: ProcessFact[] = [];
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
