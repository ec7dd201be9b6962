// Pictures that a person copies or saves out of a page, as the browser has got them: whole, in their own size, and also
// those whose address leads nowhere any more, which is common in chats.
import { posix } from 'node:path';
import { unescape as decode } from 'node:querystring'; // it takes broken addresses, too
import type { Protocol } from '../protocol/protocol';
import type { CommandAnswer } from '../protocol/protocol-words';
import type { ShellPage } from '../target';
import type { PageFrames } from './page-frames';

type Picture = { data: string; type: string };
type ResourceTree = CommandAnswer<'Page.getResourceTree'>['frameTree'];

const WORLD = 'pictures';

/** Runs in the page, whose own process is the one to read what a site has sent. */
const TO_PNG = `async (data, type) => {
  const file = new Blob([Uint8Array.fromBase64(data)], { type });
  const drawing = async () => {
    const image = new Image();
    image.src = URL.createObjectURL(file);
    await image.decode().finally(() => URL.revokeObjectURL(image.src));
    return image;
  };
  const picture = await createImageBitmap(file).catch(drawing);
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d').drawImage(picture, 0, 0);
  const png = await canvas.convertToBlob();
  return new Uint8Array(await png.arrayBuffer()).toBase64();
}`;

/** Runs in the page. The link never joins the document, which could take the click for itself. */
const SAVE = `(data, type, name) => {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([Uint8Array.fromBase64(data)], { type }));
  link.download = name; // the browser adds the type
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}`;

export type PagePicturesDeps = { frames: PageFrames; protocol: () => Protocol; shell: Pick<ShellPage, 'call'> };

export function createPagePictures({ frames, protocol, shell }: PagePicturesDeps) {
  async function find(address: string): Promise<Picture> {
    const targets = new Set(frames.listIds().map((frameId) => frames.targetOf(frameId)));
    for (const target of targets) {
      const answer = await target?.send('Page.getResourceTree').catch(() => null); // its frame has just gone
      const found = answer && findResource(answer.frameTree, address);
      if (!target || !found) continue;
      const { frameId, type } = found;
      const { content, base64Encoded } = await target.send('Page.getResourceContent', { frameId, url: address });
      return { data: base64Encoded ? content : Buffer.from(content).toString('base64'), type };
    }
    throw new Error('the page no longer shows that picture');
  }

  function use({ data, type }: Picture, code: string, name = '') {
    const words = [data, type, name].map((word) => JSON.stringify(word));
    return frames.evaluate(frames.mainFrameId, `(${code})(${words})`, WORLD);
  }

  /**
   * Loads the address as a document whose answer says that it is meant to be kept, so that the page stays. It stays also
   * without such an answer: there may be an unsent message in it.
   */
  async function keepAnswer(targetId: string, address: string) {
    const session = await protocol().attach(targetId, 'page');
    session.on('Fetch.requestPaused', ({ requestId, responseStatusCode = 0, responseHeaders = [] }) => {
      const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400;
      if (isRedirect) return void session.send('Fetch.continueResponse', { requestId });
      if (responseStatusCode < 200 || responseStatusCode >= 400)
        return void session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      const attachment = { name: 'Content-Disposition', value: 'attachment' };
      const headers = [...responseHeaders.filter(({ name }) => !/^content-disposition$/i.test(name)), attachment];
      session.send('Fetch.continueResponse', { requestId, responseCode: responseStatusCode, responseHeaders: headers });
    });
    // The site's own worker would answer unseen.
    await session.send('Network.enable');
    await session.send('Network.setBypassServiceWorker', { bypass: true });
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] });
    const { isDownload } = await session.send('Page.navigate', { url: address });
    await protocol().detach(session);
    if (!isDownload) throw new Error('the site does not give that picture');
  }

  return Object.freeze({
    async copy(address: string) {
      await shell.call('copyPicture', await use(await find(address), TO_PNG));
    },
    async save(targetId: string, address: string) {
      const isOnlyHere = /^(?:blob|data):/i.test(address);
      const picture = await find(address).catch((error) => (isOnlyHere ? Promise.reject(error) : null));
      const name = (!isOnlyHere && posix.parse(decode(new URL(address).pathname)).name) || 'image';
      await (picture ? use(picture, SAVE, name) : keepAnswer(targetId, address));
    },
  });
}

function findResource(
  { frame, resources, childFrames = [] }: ResourceTree,
  address: string,
): { frameId: string; type: string } | null {
  const found = resources.find(({ url }) => url === address);
  if (found) return { frameId: frame.id, type: found.mimeType };
  for (const child of childFrames) {
    const below = findResource(child, address);
    if (below) return below;
  }
  return null;
}
