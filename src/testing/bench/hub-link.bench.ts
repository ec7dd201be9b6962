// A command's way through the hub client and the way of its acknowledgement back, beside a bare WebSocket client.
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import { systemTimers } from '../../main/base/timing/timers';
import { ackFrame } from '../../shared/assistant/hub-command';
import { startTestHubClient } from '../fixtures/test-hub-client';
import { type Figure, median } from './figure';

/**
 * An odd number, so the median is a turn that was really measured: the eighth of 15 in order.
 */
const TURNS = 15;
const FRAMES_A_TURN = 1_000;
const COMMAND = JSON.stringify({
  v: 1,
  type: 'command',
  command: {
    command_id: '0a1b2c3d-0000-4000-8000-000000000000',
    type: 'message.send',
    service: 'whatsapp',
    account: 'whatsapp-a1b2c3',
    payload: { to: '+62 812 0000 0000', text: 'Your order is on its way. '.repeat(8) },
    expires_at: '2030-01-01T00:00:00Z',
  },
});

/**
 * Sends a frame and waits for the answer before the next one, so a single frame is under way at a
 * time and the result is the mean round trip, not the throughput. A turn of 50 ms gives 50 × 1,000
 * / 1,000 = 50 µs a frame.
 */
async function microsecondsAFrame(socket: WebSocket): Promise<number> {
  const startedAt = performance.now();
  for (let sent = 0; sent < FRAMES_A_TURN; sent++) {
    socket.send(COMMAND);
    // Listening after the send loses no answer: a message can arrive only once this function gives
    // way to the event loop. Any message counts as the answer, so nothing else may come in during
    // a turn.
    await once(socket, 'message');
  }
  return ((performance.now() - startedAt) * 1_000) / FRAMES_A_TURN;
}

export async function measure(): Promise<Figure[]> {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  await once(server, 'listening');
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Sockets are told apart only by the order in which they connect, so this has to be called
  // before the connection in question can come in.
  const nextSocket = async (): Promise<WebSocket> => (await once(server, 'connection'))[0];

  const bare = new WebSocket(`ws://${host}`, { perMessageDeflate: false });
  // Answers with the same `ackFrame` as our client's dispatcher, so that both sides send the same
  // acknowledgement.
  bare.on('message', (data) => bare.send(JSON.stringify(ackFrame(JSON.parse(data.toString()).command.command_id))));
  const toBare = await nextSocket();

  const client = await startTestHubClient({
    hubUrl: `http://${host}`,
    timers: systemTimers,
    now: Date.now,
    dispatcher: ({ send }) => ({ handleCommand: ({ commandId }) => send(ackFrame(commandId)) }),
  });
  // `nextSocket()` stands first in the list so that it already listens when pairing makes the
  // client connect.
  const [toOurs] = await Promise.all([nextSocket(), client.hub.pair(client.newCode())]);
  toOurs.send('{"v":1,"type":"hello","device_id":"d"}');
  // The turns start only when the client counts as connected, so that connecting is not in the
  // figures.
  await client.reaches('connected');

  const [ours, bares]: [number[], number[]] = [[], []];
  // Taken in turns, so that a busy moment of the computer falls on both sides alike.
  for (let turn = 0; turn < TURNS; turn++) {
    ours.push(await microsecondsAFrame(toOurs));
    bares.push(await microsecondsAFrame(toBare));
  }
  await client.stop();
  bare.terminate();
  server.close();
  const name = 'a command in, its acknowledgement out';
  return [
    { name, unit: 'µs', ours: median(ours), browsers: median(bares), besideName: 'bare ws', aim: 'at most 2 times' },
  ];
}
