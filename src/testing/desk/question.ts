/*
 * Opens an own X11 connection, creates a small window that is marked as belonging to the owner's,
 * and shows it. The caller gets the window at once and a promise that resolves after it is
 * destroyed.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { request, withBody, X11Link, type X11LinkDeps, type XWindow } from '../../host/x11-link';

const [CREATE_WINDOW, DESTROY_WINDOW, MAP_WINDOW, CHANGE_PROPERTY, CLIENT_MESSAGE] = [1, 4, 8, 18, 33];
/**
 * Width in the low 16 bits, height in the high ones: 200 + 100 * 65,536 = 6,553,800.
 */
const SIZE = 200 | (100 << 16);

/**
 * A question in front of another program's window, as a file chooser asks whether to replace a file. It ends once somebody
 * closes it, which can take it a while.
 */
export async function askInFrontOf(owner: XWindow, environment: X11LinkDeps['environment'], { title = '', endMs = 0 }) {
  const link = new X11Link({ environment });
  const { root, firstId: window } = await link.open();
  const put = async (name: string, type: string, value: number | string) => {
    const isText = typeof value === 'string';
    const body = isText ? Buffer.from(value) : Buffer.from(Uint32Array.of(value).buffer);
    const [property, kind] = [await link.readAtom(name), await link.readAtom(type)];
    // The length counts items, not bytes: each byte of a text, but one for a 32-bit number.
    const head = request(CHANGE_PROPERTY, 0, [window, property, kind, isText ? 8 : 32, isText ? body.length : 1]);
    await link.send(withBody(head, body));
  };
  await link.send(request(CREATE_WINDOW, 0, [window, root, 0, SIZE, 1 << 16, 0, 0]));
  await put('WM_NAME', 'STRING', title);
  await put('WM_TRANSIENT_FOR', 'WINDOW', owner);
  await put('WM_PROTOCOLS', 'ATOM', await link.readAtom('WM_DELETE_WINDOW'));
  // Listening starts before the window is mapped, so an early request to close is not missed. Any
  // client message counts as one.
  const ended = new Promise<void>((resolve) => {
    link.on(CLIENT_MESSAGE, async () => {
      await pause(endMs);
      await link.send(request(DESTROY_WINDOW, 0, [window]));
      await link.finish();
      link.close();
      resolve();
    });
  });
  await link.send(request(MAP_WINDOW, 0, [window]));
  return { window, ended };
}
