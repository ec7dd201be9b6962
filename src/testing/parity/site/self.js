// Runs in frames, popups and workers of every kind: says what the browser is like there, to whoever started it.
async function describeSelf() {
  const attempt = (probe) => (async () => probe())().catch((error) => `fails: ${error.name}`);
  const { userAgent, userAgentData, language, webdriver, storage } = navigator;
  return {
    userAgent,
    language,
    webdriver,
    hints: await attempt(() => userAgentData.getHighEntropyValues(['fullVersionList', 'formFactors', 'bitness'])),
    request: await attempt(async () => (await fetch('/request')).json()),
    socket: await attempt(
      () =>
        new Promise((done, fail) => {
          const socket = new WebSocket(`ws://${location.host}/`);
          socket.onmessage = ({ data }) => done(data);
          socket.onerror = () => fail(new Error());
        }),
    ),
    files: await attempt(async () => (await storage.getDirectory()).kind),
    caches: await attempt(() => caches.has('none')),
    database: await attempt(async () => Array.isArray(await indexedDB.databases())),
    cookies: await attempt(() => {
      for (const kind of ['plain=1', 'apart=1; Partitioned']) self.document.cookie = `${kind}; SameSite=None; Secure`;
      return self.document.cookie.match(/plain|apart/g)?.sort();
    }),
    lock: await attempt(() => navigator.locks.request('self', ({ mode }) => mode)),
  };
}

// At once: a worker that began before it was set up would show it here.
const described = describeSelf();
const tell = async (other, ...rest) => other.postMessage(await described, ...rest);
if ('document' in self) tell(opener ?? parent, '*');
else if ('onconnect' in self) self.onconnect = ({ ports }) => tell(ports[0]);
else if ('registration' in self) self.onmessage = (event) => event.waitUntil(tell(event.ports[0]));
else tell(self);
