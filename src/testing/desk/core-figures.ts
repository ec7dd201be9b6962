// What a running application holds on to: asked of its core by the debugger that every Node process has. It listens on
// one port for all, so use it `inOwnNetwork` and on one application.
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { WebSocket } from 'ws';
import type { Application } from './application';
import { until } from './private-desktop';

const DEBUGGER = 'http://127.0.0.1:9229/json/list';
const MIB = 2 ** 20;

async function findDebugger(processId: number): Promise<string> {
  process.kill(processId, 'SIGUSR1');
  const [core] = await until(
    () =>
      fetch(DEBUGGER)
        .then((answer) => answer.json() as Promise<Array<{ webSocketDebuggerUrl: string }>>)
        .catch(() => null),
    'the debugger',
  );
  return core!.webSocketDebuggerUrl;
}

async function attach(address: string) {
  const socket = new WebSocket(address, { maxPayload: 0 });
  await once(socket, 'open');
  let lastId = 0;
  async function ask(method: string, params: object = {}) {
    const id = ++lastId;
    socket.send(JSON.stringify({ id, method, params }));
    for (;;) {
      const answer = JSON.parse(String((await once(socket, 'message'))[0]));
      if (answer.id !== id) continue;
      if (answer.error || answer.result.exceptionDetails) throw new Error(`${method}: ${JSON.stringify(answer)}`);
      return answer.result;
    }
  }
  return { ask, close: () => socket.close() };
}

/** The application's own processes, down from the core. */
function findFamily(processId: number): number[] {
  const lines = execFileSync('ps', ['-eo', 'pid=,ppid='], { encoding: 'utf8' }).trim().split('\n');
  const pairs = lines.map((line) => line.trim().split(/\s+/).map(Number));
  const below = (parent: number): number[] => [
    parent,
    ...pairs.filter(([, of]) => of === parent).flatMap(([child]) => below(child!)),
  ];
  return below(processId);
}

/** What processes share counts once. */
function readMemory(processId: number): number {
  try {
    return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${processId}/smaps_rollup`, 'utf8'))?.[1] ?? 0) * 1_024;
  } catch {
    return 0; // it has just ended
  }
}

/** Such as "renderer", or the program's name. */
function kindOf(processId: number): string {
  try {
    const command = readFileSync(`/proc/${processId}/cmdline`, 'utf8').replaceAll('\0', ' ');
    return /--utility-sub-type=(\S+)/.exec(command)?.[1] ?? /--type=(\S+)/.exec(command)?.[1] ?? command.slice(0, 60);
  } catch {
    return 'ended';
  }
}

function readMemoryByKind(family: readonly number[]): Record<string, number[]> {
  const byKind: Record<string, number[]> = {};
  for (const id of family) (byKind[kindOf(id)] ??= []).push(Math.round(readMemory(id) / MIB));
  return byKind;
}

/** Gives back what a page keeps only for lack of need. Answers what it still holds. */
async function tidyPage(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  await session.send('HeapProfiler.collectGarbage');
  await session.send('Memory.simulatePressureNotification', { level: 'critical' });
  const { metrics } = await session.send('Performance.getMetrics');
  await session.detach();
  const {
    Nodes: nodes,
    JSEventListeners: listeners,
    JSHeapUsedSize: heap,
  } = Object.fromEntries(metrics.map(({ name, value }) => [name, value]));
  return { url: page.url().slice(0, 60), nodes, listeners, heapMiB: Math.round(heap! / MIB) };
}

export async function readCoreFigures(app: Application) {
  const pages = await Promise.all(app.pages().map(tidyPage));
  const { ask, close } = await attach(await findDebugger(app.processId()));
  /** Answers for all living objects of a kind, after a garbage collection. */
  async function ofAll<Answer>(prototype: string, read: string): Promise<Answer> {
    const { result } = await ask('Runtime.evaluate', { expression: prototype, includeCommandLineAPI: true });
    const { objects } = await ask('Runtime.queryObjects', { prototypeObjectId: result.objectId });
    const call = { objectId: objects.objectId, functionDeclaration: read, returnByValue: true };
    return (await ask('Runtime.callFunctionOn', call)).result.value;
  }
  try {
    /** By what they call, most frequent first. */
    const timers = await ofAll<Array<[string, number]>>(
      'clearTimeout(globalThis.ownTimer = setTimeout(() => {}, 1)), Object.getPrototypeOf(ownTimer)',
      `function () {
        const counts = {};
        for (const one of this) {
          if (one._destroyed || one._idleTimeout < 0) continue;
          const name = one._idleTimeout + ' ms: ' + String(one._onTimeout).replace(/\\s+/g, ' ').slice(0, 90);
          counts[name] = (counts[name] ?? 0) + 1;
        }
        return Object.entries(counts).sort(([, a], [, b]) => b - a);
      }`,
    );
    const sockets = await ofAll<number>(
      `require('net').Socket.prototype`,
      'function () { return this.filter((one) => one._handle && !one.destroyed).length }',
    );
    const heap = (await ask('Runtime.getHeapUsage')).usedSize;
    const family = findFamily(app.processId());
    const memoryByKind = readMemoryByKind(family);
    return {
      timers: timers.reduce((sum, [, count]) => sum + count, 0),
      sockets,
      processes: family.length,
      pages,
      heapMiB: Math.round(heap / MIB),
      memoryMiB: Object.values(memoryByKind)
        .flat()
        .reduce((sum, size) => sum + size, 0),
      memoryByKind,
      timersByCall: timers,
    };
  } finally {
    close();
  }
}
