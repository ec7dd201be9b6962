// What a site keeps. Each kind counts the visits, so that the second one shows what has lasted.
import { next } from './common.js';

export const storageProbes = {
  'visits in local storage': () => (localStorage.visits = Number(localStorage.visits ?? 0) + 1),
  async 'visits in a cookie'() {
    const value = Number((await cookieStore.get('visits'))?.value ?? 0) + 1;
    // The expiry, one day ahead, makes the cookie outlast the browser session; without it a
    // restart could drop the count.
    await cookieStore.set({ name: 'visits', value, path: '/', expires: Date.now() + 86_400_000 });
    return value;
  },
  async 'visits in a database, with a key that cannot be read'() {
    const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt']);
    const opening = indexedDB.open('visits');
    // Runs only when the database is new, so a second visit finds the store with its earlier
    // entries.
    opening.onupgradeneeded = () => opening.result.createObjectStore('keys', { autoIncrement: true });
    await next(opening, 'success');
    const store = opening.result.transaction('keys', 'readwrite').objectStore('keys');
    store.add({ key, picture: new Blob(['kept']) });
    // Queued after `add` in the same transaction, so the list includes this visit: one entry at
    // the first, two at the second. Each reads `secret kept` if both key and picture have
    // survived.
    const all = store.getAll();
    await next(store.transaction, 'complete');
    return Promise.all(all.result.map(async (visit) => `${visit.key.type} ${await visit.picture.text()}`));
  },
  async 'visits in a cache'() {
    const cache = await caches.open('visits');
    // Named by the number of entries, `/visit-0` and then `/visit-1`, so a new visit does not
    // overwrite an old one.
    await cache.put(`/visit-${(await cache.keys()).length}`, new Response('kept'));
    return (await cache.keys()).length;
  },
  async 'visits in a file'() {
    const file = await (await navigator.storage.getDirectory()).getFileHandle('visits', { create: true });
    const text = `${await (await file.getFile()).text()}+`;
    // `pipeTo` closes the writable at the end, and only that puts the text into the file: `+`
    // after one visit, `++` after two.
    await new Blob([text]).stream().pipeTo(await file.createWritable());
    return text;
  },
  'older file system': () =>
    new Promise((done, fail) => webkitRequestFileSystem(0, 1_000, ({ root }) => done(root.isDirectory), fail)),
  'storage bucket': async () => (await navigator.storageBuckets.open('chats')).name,
  'room to store': async () => (await navigator.storage.estimate()).quota > 1e9,
  'lasting storage': () => navigator.storage.persist(),
  'access to storage': () => document.hasStorageAccess(),
};
