// Other people's code, which leans on more of the browser than we would think of.
import { addFrame, hear, hearFrom } from './common.js';
import { activate } from './worker-probes.js';

const isControlled = navigator.serviceWorker.controller !== null;

export const libraryProbes = {
  SQLite: () => hear(new Worker('/sqlite-worker.js', { type: 'module' })),
  async 'pdf.js'() {
    const pdf = await import('/library/pdfjs-dist/build/pdf.min.mjs');
    pdf.GlobalWorkerOptions.workerSrc = '/library/pdfjs-dist/build/pdf.worker.min.mjs';
    const worker = new pdf.PDFWorker();
    const page = await (await pdf.getDocument({ url: '/document.pdf', worker }).promise).getPage(1);
    const canvasContext = document.createElement('canvas').getContext('2d');
    await page.render({ canvasContext, viewport: page.getViewport({ scale: 1 }) }).promise;
    const [{ str }] = (await page.getTextContent()).items;
    return [str, [...canvasContext.getImageData(2, 2, 1, 1).data], worker.port instanceof Worker];
  },
  async Workbox() {
    await activate('/workbox-worker.js', '/');
    // The server has no such page. And at the next visit the worker fetches the document itself.
    return hearFrom(addFrame({ src: '/kept-by-workbox' }));
  },
  'page under a service worker': () => isControlled,
};
