// Runs in a site's own world, before its code: its calls may use only relay servers over TCP or TLS, which the router
// carries. Both halves are needed: "relay" alone still sends UDP to a relay server, and without servers the browser
// still sends to addresses that the page makes up.
//
// The page may change every built-in later. So what the browser gets is made of objects without a prototype, and what
// makes them was taken at the start.
const { apply, construct, deleteProperty, getOwnPropertyDescriptor: describe } = Reflect;
const { create, defineProperty } = Object;
const { exec } = RegExp.prototype;
const { addEventListener } = EventTarget.prototype;
const { add, has } = WeakSet.prototype;
const { iterator } = Symbol;
const Wrapper = Proxy;
const frameCountOf = describe(window, 'length')!.get!;

const OVER_TCP = /^(?:turns:[\w.:[\]-]+(?:\?transport=tcp)?|turn:[\w.:[\]-]+\?transport=tcp)$/;

type Realm = typeof globalThis;
type Native = (...words: never[]) => unknown;

const fixed = (value: unknown) => ({ __proto__: null, value }) as PropertyDescriptor;

/** One server for each address that may stay. */
function serversOverTcp(servers: Iterable<RTCIceServer & { url?: string }> = []) {
  const kept = create(null);
  let count = 0;
  for (const { url, urls = url ?? [], username, credential } of servers) {
    for (const given of typeof urls === 'string' ? [urls] : urls) {
      const address = `${given}`;
      if (apply(exec, OVER_TCP, [address])) kept[count++] = { __proto__: null, urls: address, username, credential };
    }
  }
  let at = 0;
  const next = () => ({ __proto__: null, done: at >= count, value: kept[at++] });
  return { __proto__: null, [iterator]: () => ({ __proto__: null, next }) };
}

function restrict(given: RTCConfiguration | null | undefined): RTCConfiguration {
  const configuration = create(given ?? null);
  defineProperty(configuration, 'iceServers', fixed(serversOverTcp(given?.iceServers)));
  return defineProperty(configuration, 'iceTransportPolicy', fixed('relay'));
}

export function start() {
  const guarded = new WeakSet<object>();
  const checked = (words: unknown[]) => [restrict(words[0] as RTCConfiguration)];

  const around = <T extends Native>(native: T, call: (native: T, self: unknown, words: never[]) => unknown) =>
    new Wrapper(native, { __proto__: null, apply: call } as ProxyHandler<T>);

  function guardConnections(realm: Realm) {
    const native = realm.RTCPeerConnection;
    const { prototype } = native;
    const restricted = new Wrapper(native, {
      __proto__: null,
      construct: (_, words, newTarget) => construct(native, checked(words), newTarget),
    } as ProxyHandler<typeof native>);
    defineProperty(realm, 'RTCPeerConnection', fixed(restricted));
    defineProperty(realm, 'webkitRTCPeerConnection', fixed(restricted));
    defineProperty(prototype, 'constructor', fixed(restricted));
    prototype.setConfiguration = around(prototype.setConfiguration, (set, self, words) =>
      apply(set, self, checked(words)),
    );
  }

  function guard(realm: Realm) {
    guardConnections(realm);
    deleteProperty(realm, 'documentPictureInPicture'); // the host does not set its windows up
    const opening = (open: Native, self: unknown, words: never[]) => guardOpened(apply(open, self, words));
    realm.open = around(realm.open, opening);
    realm.Document.prototype.open = around(realm.Document.prototype.open, opening);
  }

  /** A new window is in its opener's hands a moment before the host can set it up, and so are the frames put into it. */
  function guardOpened(opened: unknown) {
    try {
      const realm = opened as Realm;
      const frameCount = apply(frameCountOf, realm, []) as number; // throws for all but a window
      const { document } = realm; // throws for one of another origin
      if (!apply(has, guarded, [document])) {
        apply(add, guarded, [document]);
        guard(realm);
        apply(addEventListener, document, ['load', () => guardOpened(realm), true]);
      }
      for (let at = 0; at < frameCount; at++) guardOpened((realm as unknown as Window)[at]);
    } catch {
      // What we cannot reach, the page cannot either.
    }
    return opened;
  }

  guarded.add(document);
  guard(globalThis);
}
