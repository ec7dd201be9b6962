// The documents that have a practice page open, each on a socket of its own.
import { EventEmitter, once } from 'node:events';
import type { WebSocket } from 'ws';
import type { Order, PageFrame, ServerFrame, Shown } from '../model/frames';

const ANSWER_LIMIT_MS = 30_000;

type OpenPage = { socket: WebSocket; isDrawn: boolean; answers: Map<number, Shown> };

export function createOpenPages(hear: (frame: PageFrame) => void) {
  const pages = new Set<OpenPage>();
  const changes = new EventEmitter().setMaxListeners(0);
  let lastOrderId = 0;

  const tell = ({ socket }: OpenPage, frame: ServerFrame) => socket.send(JSON.stringify(frame));
  const newestDrawn = () => [...pages].findLast((page) => page.isDrawn);

  async function until(holds: () => unknown, what: string) {
    const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
    while (!holds()) {
      await once(changes, 'change', { signal }).catch(() => {
        throw new Error(`No practice page ${what} in time`);
      });
    }
  }

  /** No answer: the document has gone meanwhile. */
  async function askPage(page: OpenPage, order: Order): Promise<Shown | undefined> {
    const id = ++lastOrderId;
    tell(page, { type: 'order', id, order });
    await until(() => page.answers.has(id) || !pages.has(page), 'has answered');
    const shown = page.answers.get(id);
    page.answers.delete(id);
    return shown;
  }

  return Object.freeze({
    add(socket: WebSocket, greeting: ServerFrame) {
      const page: OpenPage = { socket, isDrawn: false, answers: new Map() };
      pages.add(page);
      socket.on('message', (data) => {
        if (!pages.has(page)) return;
        const frame = JSON.parse(String(data)) as PageFrame;
        if (frame.type === 'drawn') page.isDrawn = true;
        else if (frame.type === 'done') page.answers.set(frame.id, frame.shown);
        else hear(frame);
        changes.emit('change');
      });
      socket.on('error', () => socket.terminate());
      socket.on('close', () => {
        pages.delete(page);
        changes.emit('change');
      });
      tell(page, greeting);
    },

    tellAll(frame: ServerFrame) {
      for (const page of pages) tell(page, frame);
    },

    /** Asks the newest document, or the next one if there is none or it goes away. */
    async ask(order: Order): Promise<Shown> {
      for (;;) {
        await until(newestDrawn, 'was drawn');
        const page = newestDrawn();
        const shown = page && (await askPage(page, order));
        if (shown) return shown;
      }
    },

    /** Ends when every document has heard all that was told before. */
    async catchUp() {
      await Promise.all([...pages].map((page) => askPage(page, { do: 'nothing' })));
    },

    /** The old documents are not listened to any more. Ends at once if there were none. */
    async reload() {
      if (pages.size === 0) return;
      for (const page of pages) tell(page, { type: 'order', id: 0, order: { do: 'reload' } });
      pages.clear();
      changes.emit('change');
      await until(newestDrawn, 'came back');
    },
  });
}
