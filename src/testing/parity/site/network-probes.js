// What a site's server sees of the page's requests, and what the page sees of the answers.
import { hear, next, OTHER_SITE, readJson } from './common.js';

/**
 * The target is encoded so that its own colon, slashes and any query stay inside the one parameter
 * `to`.
 */
const redirect = (to) => `/redirect?to=${encodeURIComponent(to)}`;

export const networkProbes = {
  'request for the document': () => JSON.parse(document.querySelector('#request').textContent),
  request: () => readJson('/request'),
  'request to another site': () => readJson(`${OTHER_SITE}/request`),
  'request that asks first': () => readJson(`${OTHER_SITE}/request`, { method: 'PUT', headers: { 'X-Own': '1' } }),
  'request redirected to another site': () => readJson(redirect(`${OTHER_SITE}/request`)),
  'request below localhost': () => readJson(`http://chat.localhost:${location.port}/request`),
  // The server counts the bytes it receives, so a complete upload shows as `bytes` 5000000.
  upload: () => readJson('/request', { method: 'POST', body: new Blob([new Uint8Array(5_000_000)]) }),
  'request that outlives the page': () => readJson('/request', { method: 'POST', body: 'bye', keepalive: true }),
  'refused connection': () => fetch('http://127.0.0.1:2/'),
  'packed answer': async () => (await fetch('/packed')).text(),
  'cut answer': async () => (await fetch('/cut')).text(),
  async 'answer from the cache'() {
    const read = async () => (await fetch('/cached')).text();
    // The second read starts after the first has its whole body. A browser that caches gives the
    // same number twice, as in `["1","1"]`; one that asks again gives a higher second number.
    return [await read(), await read()];
  },
  'event stream': () => hear(new EventSource('/events')),
  async 'web socket'() {
    const socket = new WebSocket(`ws://${location.host}/`, 'chat');
    const greeting = await hear(socket);
    socket.close(4_000);
    // The close event comes later than the call to `close`, so listening only now still catches
    // it.
    return [greeting, socket.protocol, (await next(socket, 'close')).code];
  },
};
