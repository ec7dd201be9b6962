// One open socket to one desktop. The hub does the pinging, and cuts a link that stops answering.
import type { WebSocket } from 'ws';
import type { Unsubscribe } from '../../shared/base/event';
import type { Device } from './devices';

export type HubFrame = { type: string } & Record<string, unknown>;
export type Link = ReturnType<typeof createLink>;

export function createLink(socket: WebSocket, device: Device, pingIntervalMs: number) {
  let isSilent = false;
  let hasAnswered = true;

  const pinger = setInterval(() => {
    if (isSilent) return;
    if (!hasAnswered) return socket.terminate();
    hasAnswered = false;
    socket.ping();
  }, pingIntervalMs).unref();
  socket.on('pong', () => (hasAnswered = true));
  socket.on('ping', (data) => isSilent || socket.pong(data));
  const closed = new Promise<{ code: number; reason: string }>((resolve) => {
    socket.once('close', (code, reason) => {
      clearInterval(pinger);
      resolve({ code, reason: reason.toString() });
    });
  });

  /** A text goes as it is, bytes go as a binary message. */
  function sendRaw(data: string | Buffer) {
    if (!isSilent) socket.send(data);
  }

  return Object.freeze({
    device,
    closed,
    send: (frame: HubFrame) => sendRaw(JSON.stringify({ v: 1, ...frame })),
    sendRaw,
    close: (code: number, reason = '') => socket.close(code, reason),
    /** Without a close frame, like a pulled cable. */
    cut: () => socket.terminate(),
    isOpen: () => socket.readyState === socket.OPEN,
    isSilent: () => isSilent,
    /** Until the answer is called, nothing is said on this link and nothing is heard; not even pings. */
    goSilent(): Unsubscribe {
      isSilent = true;
      return () => {
        isSilent = false;
        hasAnswered = true;
      };
    },
  });
}
