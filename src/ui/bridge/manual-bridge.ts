// A core for unit tests. Requests wait until the test answers them, in any order, and events come when it pushes them.
import type { EventChannel, InvokeChannel } from '../../shared/ui-messages';
import type { UiBridge } from '../../shared/ui-records/ui-bridge';

export type ManualRequest = {
  channel: InvokeChannel;
  args: unknown[];
  /** Both settle once the page has dealt with the answer. */
  answer: (value?: unknown) => Promise<void>;
  fail: (message?: string) => Promise<void>;
};

const nextTurn = () => new Promise<void>((resolve) => setTimeout(resolve));

export function installManualBridge() {
  const waiting: ManualRequest[] = [];
  const notices: unknown[][] = [];
  const listeners = new Map<EventChannel, Set<(payload: never) => void>>();

  const bridge: UiBridge = {
    invoke: <Answer>(channel: InvokeChannel, ...args: unknown[]) =>
      new Promise<Answer>((resolve, reject) => {
        waiting.push({
          channel,
          args,
          answer(value) {
            resolve(value as Answer);
            return nextTurn();
          },
          fail(message = 'refused') {
            reject(new Error(message));
            return nextTurn();
          },
        });
      }),
    send: (channel, ...args) => void notices.push([channel, ...args]),
    on(channel, listener) {
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(listener as never));
      return () => set.delete(listener as never);
    },
  };
  Object.assign(globalThis, { hv: bridge });
  if (typeof window === 'undefined') Object.assign(globalThis, { window: globalThis });

  return {
    bridge,
    notices,
    /** The requests that wait for an answer. */
    waiting: () => waiting.map(({ channel }) => channel),
    /** Takes the oldest request of that name. */
    request(channel: InvokeChannel): ManualRequest {
      const place = waiting.findIndex((request) => request.channel === channel);
      if (place < 0) throw new Error(`nobody asked for ${channel}`);
      return waiting.splice(place, 1)[0]!;
    },
    push(event: EventChannel, payload: unknown) {
      for (const listener of [...(listeners.get(event) ?? [])]) listener(payload as never);
    },
    listeners: () => [...listeners].filter(([, set]) => set.size > 0).map(([event]) => event),
  };
}
