// The first script's way to the core, over a function that only this script's world has.
import { pack, unpack } from './copy-values';
import type { HostToPage, PageHostOptions, PageToHost, WireKeyRule } from './page-wire';

type Waiting = { resolve(value: unknown): void; reject(error: Error): void };
type Listener = (payload: unknown) => void;
/** What the host asks of this script itself, by the names that it calls them. */
type Duties = {
  keyRules(rules: readonly WireKeyRule[]): void;
  selectWord(): boolean;
  keepCursor(): boolean;
  returnCursor(): void;
  holdsTypedText(): boolean;
};

export function createPageChannel({ binding, receiver, secret }: PageHostOptions) {
  const world = globalThis as unknown as Record<string, unknown>;
  const sendText = world[binding] as (text: string) => void;
  const askPerson = prompt.bind(globalThis); // before the page can change it
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<{ call: Listener }>>();
  let duties: Duties | null = null;
  // An answer to one document must mean nothing to the next.
  let lastId = Math.floor(Math.random() * 2 ** 40);

  const post = (message: PageToHost) => sendText(JSON.stringify(message));
  delete world[binding]; // nothing that runs later in this world finds it

  function take(message: HostToPage) {
    if (message[0] === 'answer') {
      const [, id, isFine, value] = message;
      const asked = waiting.get(id);
      waiting.delete(id);
      if (isFine) asked?.resolve(unpack(value));
      else asked?.reject(new Error(String(value)));
    } else if (message[0] === 'message') {
      const [, name, packed] = message;
      for (const { call } of [...(listeners.get(name) ?? [])]) {
        try {
          call(unpack(packed));
        } catch (error) {
          reportError(error);
        }
      }
    } else if (message[0] === 'keyRules') duties?.keyRules(message[1]);
    else return duties?.[message[0]]();
    return undefined;
  }
  Object.defineProperty(world, receiver, {
    value: (messages: HostToPage[]) => messages.map(take).at(-1),
  });

  return {
    post,
    takeDuties(taken: Duties) {
      duties = taken;
    },
    pageHost: Object.freeze({
      send(name: string, args: readonly unknown[]) {
        post(['send', name, pack(args) as unknown[]]);
      },
      request(name: string, args: readonly unknown[]) {
        return new Promise<unknown>((resolve, reject) => {
          const id = ++lastId;
          waiting.set(id, { resolve, reject });
          post(['request', name, pack(args) as unknown[], id]);
        });
      },
      ask(name: string, args: readonly unknown[]): unknown {
        const id = ++lastId;
        post(['question', name, pack(args) as unknown[], id]);
        const answer = askPerson(`${secret}${id}`);
        return answer ? unpack(JSON.parse(answer)) : null;
      },
      onMessage(name: string, listener: Listener) {
        const entry = { call: listener };
        const known = listeners.get(name) ?? new Set();
        listeners.set(name, known.add(entry));
        return () => void known.delete(entry);
      },
    }),
  };
}
