// One connection to the relay: requests and their checked answers. It ends at the first thing that makes no sense.
import * as v from 'valibot';
import type { WebSocket } from 'ws';
import type { HvChatSessionEnd } from '../../../shared/chat/chat-records';
import {
  fromJson,
  RELAY_REQUESTS,
  RelayFrameSchema,
  type RelayParams,
  type RelayRequest,
  type RelayResult,
} from '../../../shared/chat/relay-protocol';
import { EngineError, forbidden } from '../engine-error';

export type Ask = <Name extends RelayRequest>(request: Name, params: RelayParams<Name>) => Promise<RelayResult<Name>>;
export type Connection = ReturnType<typeof createConnection>;
type Listeners = { onWake: () => void; onEnd: (reason: HvChatSessionEnd) => void; onClose: () => void };
type Waiting = {
  request: RelayRequest;
  timer: NodeJS.Timeout;
  resolve: (result: never) => void;
  reject: (error: unknown) => void;
};

const ANSWER_MS = 20_000;
const PING_MS = 30_000;
const Frame = fromJson(RelayFrameSchema);

function asError(code: string, retryAfterMs?: number) {
  if (code === 'rate_limited') return new EngineError(code, { retry_after_ms: retryAfterMs });
  if (code === 'quota_exceeded' || code === 'no_key_packages') return new EngineError(code);
  return code === 'internal' ? new EngineError('busy', { detail: 'server_fault' }) : forbidden(code);
}

export function createConnection(socket: WebSocket, { onWake, onEnd, onClose }: Listeners) {
  const waiting = new Map<number, Waiting>();
  let lastId = 0;
  let isOpen = true;
  let pongTimer: NodeJS.Timeout | undefined;
  const pinger = setInterval(probe, PING_MS);

  /** After the computer slept, a dead connection looks like any other. */
  function probe() {
    pongTimer ??= setTimeout(close, ANSWER_MS);
    socket.ping();
  }

  function close() {
    if (!isOpen) return;
    isOpen = false;
    clearInterval(pinger);
    clearTimeout(pongTimer);
    socket.terminate();
    for (const { timer, reject } of waiting.values()) {
      clearTimeout(timer);
      reject(new EngineError('not_connected'));
    }
    onClose();
  }

  function take(text: string) {
    const read = v.safeParse(Frame, text);
    if (!read.success) return close();
    const frame = read.output;
    if (frame.type === 'wake') return onWake();
    if (frame.type === 'end') return onEnd(frame.reason);

    const asked = waiting.get(frame.id);
    if (!asked) return close();
    if (frame.type === 'refusal') asked.reject(asError(frame.code, frame.retryAfterMs));
    else {
      const result = v.safeParse(RELAY_REQUESTS[asked.request].result, frame.result);
      if (!result.success) return close();
      asked.resolve(result.output as never);
    }
    clearTimeout(asked.timer);
    waiting.delete(frame.id);
  }

  socket.on('message', (data) => isOpen && take(String(data)));
  socket.on('pong', () => {
    clearTimeout(pongTimer);
    pongTimer = undefined;
  });
  socket.once('close', close);

  const ask: Ask = (request, params) =>
    new Promise((resolve, reject) => {
      if (!isOpen) return reject(new EngineError('not_connected'));
      waiting.set(++lastId, { request, timer: setTimeout(close, ANSWER_MS), resolve, reject });
      socket.send(JSON.stringify({ id: lastId, request, params }));
    });

  return Object.freeze({ ask, probe, close });
}
