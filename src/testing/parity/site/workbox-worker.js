// A service worker as sites have it: one page is kept beforehand, and the start page is fetched anew when possible.
for (const part of ['core', 'routing', 'strategies', 'precaching']) {
  importScripts(`/library/workbox-${part}/build/workbox-${part}.prod.js`);
}
const { precaching, routing, strategies } = self.workbox;

precaching.precache([{ url: '/self', revision: '1' }]);
routing.registerRoute(({ url }) => url.pathname === '/kept-by-workbox', precaching.createHandlerBoundToURL('/self'));
routing.registerRoute(({ url }) => url.pathname === '/', new strategies.NetworkFirst());
