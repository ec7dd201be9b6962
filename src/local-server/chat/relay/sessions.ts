// The engines that are connected: their frames, and who is told when there is news.
import * as v from 'valibot';
import { type WebSocket, WebSocketServer } from 'ws';
import type { HvChatSessionEnd } from '../../../shared/chat/chat-records';
import { EngineFrameSchema, fromJson, RELAY_LIMITS, type RelayFrame } from '../../../shared/chat/relay-protocol';
import { SECOND_MS } from '../../frame/clock';
import type { Frame } from '../../frame/frame';
import type { UpgradeHandler } from '../../frame/front-door';
import { Refusal } from '../../frame/refusal';

export type Session = {
  socket: WebSocket;
  /** Known after `hello`. */
  chatId: string | null;
  challenge: string | null;
  /** Known after `login`. */
  deviceId: string | null;
  watched: Set<string>;
  /** Watched accounts that have changed since its last fetch. */
  changed: Set<string>;
  /** It was woken, and has not fetched since. */
  isWoken: boolean;
};
type Answerer = (session: Session, request: string, params: unknown) => unknown;

const HELLO_MS = 60 * SECOND_MS;

export function createSessions({ clock, onError }: Frame) {
  const sockets = new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: RELAY_LIMITS.frameBytes });
  const all = new Set<Session>();
  const send = ({ socket }: Session, frame: RelayFrame) => socket.send(JSON.stringify(frame));

  function serve(socket: WebSocket, answer: Answerer) {
    const session: Session = {
      socket,
      chatId: null,
      challenge: null,
      deviceId: null,
      watched: new Set(),
      changed: new Set(),
      isWoken: false,
    };
    all.add(session);
    const cancel = clock.after(HELLO_MS, () => session.chatId || socket.terminate());
    socket.on('error', () => socket.terminate());
    socket.once('close', () => {
      cancel();
      all.delete(session);
    });
    socket.on('message', async (data) => {
      // What an ended session still had under way must not land behind its successor's back.
      if (!all.has(session)) return;
      const frame = v.safeParse(fromJson(EngineFrameSchema), String(data));
      if (!frame.success) return socket.terminate();
      const { id, request, params } = frame.output;
      try {
        send(session, { type: 'answer', id, result: (await answer(session, request, params)) ?? {} });
      } catch (error) {
        if (!(error instanceof Refusal)) onError(error);
        const { code, extras } = error instanceof Refusal ? error : new Refusal(500, 'internal', '');
        send(session, {
          type: 'refusal',
          id,
          code,
          retryAfterMs: extras.retryAfterS && extras.retryAfterS * SECOND_MS,
        });
      }
    });
  }

  function wake(session: Session) {
    if (session.isWoken) return;
    session.isWoken = true;
    // Not before the transaction that brings the news is through.
    queueMicrotask(() => send(session, { type: 'wake' }));
  }

  return Object.freeze({
    upgradeFor:
      (answer: Answerer): UpgradeHandler =>
      (request, socket, head) =>
        sockets.handleUpgrade(request, socket, head, (opened) => serve(opened, answer)),
    hasDevice: (deviceId: string) => [...all].some((session) => session.deviceId === deviceId),
    wakeDevices(deviceIds: readonly string[]) {
      for (const session of all) if (session.deviceId && deviceIds.includes(session.deviceId)) wake(session);
    },
    /** Also wakes the account's own engines that wait to be linked. */
    noteChanged(chatId: string) {
      for (const session of all) {
        if (session.watched.has(chatId)) session.changed.add(chatId);
        if (session.watched.has(chatId) || session.chatId === chatId) wake(session);
      }
    },
    /** Without a reason the engine will try again. */
    end(isMeant: (session: Session) => boolean, reason?: HvChatSessionEnd) {
      for (const session of [...all].filter(isMeant)) {
        all.delete(session);
        if (reason) send(session, { type: 'end', reason });
        session.socket.close();
      }
    },
    stop() {
      for (const { socket } of all) socket.terminate();
      all.clear();
    },
  });
}
