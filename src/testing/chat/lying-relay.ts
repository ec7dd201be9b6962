// Stands between engines and the relay. It keeps all that passes, and can change the relay's answers to one engine.
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import type { RelayParams, RelayRequest, RelayResult } from '../../shared/chat/relay-protocol';

/** `lose` cuts the connection in place of the answer. */
type Lie<Name extends RelayRequest> = (
  result: RelayResult<Name>,
  params: RelayParams<Name>,
) => RelayResult<Name> | 'lose';
export type Lies = { [Name in RelayRequest]?: Lie<Name> };

export async function startLyingRelay(relayUrl: string) {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  await once(server, 'listening');
  const traffic: string[] = [];
  const liesByName = new Map<string, Lies>();

  server.on('connection', (engine, { url = '' }) => {
    const relay = new WebSocket(relayUrl);
    const opened = once(relay, 'open').catch(() => {});
    const asked = new Map<number, { request: RelayRequest; params: never }>();
    relay.on('error', () => {}).on('close', () => engine.close());
    engine.on('error', () => {}).on('close', () => relay.terminate());
    engine.on('message', async (data) => {
      const frame = JSON.parse(String(data));
      traffic.push(String(data));
      asked.set(frame.id, frame);
      await opened;
      relay.send(String(data), () => {});
    });
    relay.on('message', (data) => {
      const frame = JSON.parse(String(data));
      traffic.push(String(data));
      const request = frame.type === 'answer' ? asked.get(frame.id) : undefined;
      const lie = request && liesByName.get(url.slice(1))?.[request.request];
      if (lie) frame.result = lie(frame.result as never, request.params);
      if (frame.result === 'lose') engine.terminate();
      else engine.send(JSON.stringify(frame));
    });
  });

  return Object.freeze({
    traffic,
    urlFor: (name: string) => `ws://127.0.0.1:${(server.address() as AddressInfo).port}/${name}`,
    /** In place of the earlier ones. */
    lieTo: (name: string, lies: Lies) => void liesByName.set(name, lies),
    stop() {
      for (const client of server.clients) client.terminate();
      server.close();
    },
  });
}
