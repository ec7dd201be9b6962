// Looks into the running core as a debugger does: its test hooks lie among the globals there.
import { once } from 'node:events';
import { WebSocket } from 'ws';
import { findFreePort } from '../fixtures/network/real-proxies';
import { until } from './private-desktop';

export type CoreDebugger = Awaited<ReturnType<typeof prepareCoreDebugger>>;

/** Start the application with this `environment`. Nothing listens until the first `evaluate`. */
export async function prepareCoreDebugger() {
  const port = await findFreePort();

  async function findAddress(processId: number): Promise<string> {
    process.kill(processId, 'SIGUSR1');
    return until(async () => {
      const answer = await fetch(`http://127.0.0.1:${port}/json/list`).catch(() => null);
      const [target] = answer ? ((await answer.json()) as Array<{ webSocketDebuggerUrl: string }>) : [];
      return target?.webSocketDebuggerUrl;
    }, "the core's debugger");
  }

  return Object.freeze({
    environment: { NODE_OPTIONS: `--inspect-port=127.0.0.1:${port}` },
    /** The value must be plain data; a promise is waited for. */
    async evaluate<Value>(processId: number, expression: string): Promise<Value> {
      const socket = new WebSocket(await findAddress(processId));
      await once(socket, 'open');
      const parameters = { expression, awaitPromise: true, returnByValue: true };
      socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: parameters }));
      const [message] = await once(socket, 'message');
      socket.close();
      const { result, exceptionDetails } = JSON.parse(String(message)).result;
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    },
  });
}
