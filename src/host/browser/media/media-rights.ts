// Has the browser itself keep a page to the devices that it was allowed. A view's yes covers whatever the page really
// asked for, but only as far as the shell app has the right: so while a yes is carried out, the shell has no other.
// Streams that run already are not touched by that.
import type { ReportError } from '../../events';
import { createSerialQueue } from '../protocol/serial-queue';

export const MEDIA_KINDS = ['video', 'audio'] as const;
export type MediaKind = (typeof MEDIA_KINDS)[number];
export type MediaRightsDeps = {
  setShellRight: (name: string, isGranted: boolean) => Promise<unknown>;
  report: ReportError;
};

const RIGHTS: Record<MediaKind, string> = { video: 'camera', audio: 'microphone' };
/** The browser does not tell when it has acted on a yes. */
const HOLD_MS = 750;

export function createMediaRights({ setShellRight, report }: MediaRightsDeps) {
  const queue = createSerialQueue(report);
  let granted: readonly MediaKind[] = MEDIA_KINDS;
  let held: Promise<unknown> = Promise.resolve();

  async function grantOnly(kinds: readonly MediaKind[]) {
    const changed = MEDIA_KINDS.filter((kind) => kinds.includes(kind) !== granted.includes(kind));
    if (changed.length === 0) return;
    await held;
    await Promise.all(changed.map((kind) => setShellRight(RIGHTS[kind], kinds.includes(kind))));
    granted = kinds;
  }

  return Object.freeze({
    allow(kinds: readonly MediaKind[], answer: (isAllowed: boolean) => Promise<unknown>) {
      queue.push(async () => {
        const isSet = await grantOnly(kinds).then(
          () => true,
          () => false,
        );
        await answer(isSet);
        const hold = new Promise((resolve) => setTimeout(resolve, HOLD_MS).unref());
        held = hold;
        // Without the rights no page would learn the names of its devices. The browser may have ended by then.
        hold.then(() => queue.push(async () => void (held === hold && (await grantOnly(MEDIA_KINDS).catch(() => {})))));
      });
    },
  });
}
