// Keeps the calls of single pages off UDP, also in documents that run before the host has heard of them. The browser
// has this rule for the whole profile only, but a page's element keeps for good the one that held when it was made. So
// the rule is changed for as long as it takes to make an element.
//
// While it runs, the browser takes the rule only from an extension, so the host brings a tiny one of its own.
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { ReportError } from '../../events';
import { waitAtMost } from '../../wait-at-most';
import { writeNote } from '../own-files';
import type { Protocol, ProtocolTarget } from '../protocol/protocol';

export type CallRuleDeps = { protocol: () => Protocol; folder: string; report: ReportError };
export type CallRule = ReturnType<typeof createCallRule>;

const MANIFEST = {
  manifest_version: 3,
  name: 'Calls stay on the route',
  version: '1',
  permissions: ['privacy'],
  background: { service_worker: 'background.js' },
};
const BACKGROUND = `chrome.privacy.network.webRTCIPHandlingPolicy
  .set({ value: 'disable_non_proxied_udp' })
  .then(() => { globalThis.isInForce = true; });`;
const TRIES = 250;
const PAUSE_MS = 20;
/** A page that stands still from its first line on must not keep others from being made. */
const MAKING_LIMIT_MS = 5_000;

type Making = { isWithoutUdp: boolean; make: () => Promise<unknown>; fail: (error: unknown) => void };

export function createCallRule({ protocol, folder, report }: CallRuleDeps) {
  const waiting: Making[] = [];
  let running = 0;
  let extension: string | null = null; // while the browser allows no UDP
  let isChanging = false;

  /** The extension tells by its worker, which takes a moment to start. */
  async function waitForRule(id: string) {
    let worker: ProtocolTarget | null = null;
    for (let tries = 0; tries < TRIES; tries++) {
      const filter = [{ type: 'service_worker' }];
      const { targetInfos } = await protocol().root.send('Target.getTargets', { filter });
      const found = targetInfos.find(({ url }) => url.startsWith(`chrome-extension://${id}/`));
      if (found) worker ??= await protocol().attach(found.targetId, 'worker');
      const answer = await worker?.send('Runtime.evaluate', { expression: 'globalThis.isInForce === true' });
      if (answer?.result.value === true) return;
      await pause(PAUSE_MS, undefined, { ref: false });
    }
    throw new Error('the browser does not keep calls off UDP');
  }

  async function change() {
    const { root } = protocol();
    if (extension !== null) {
      const id = extension;
      extension = null; // should it stay, calls of other pages only take a longer way
      await root.send('Extensions.uninstall', { id });
      return;
    }
    writeNote(join(folder, 'manifest.json'), JSON.stringify(MANIFEST));
    writeNote(join(folder, 'background.js'), BACKGROUND);
    const { id } = await root.send('Extensions.loadUnpacked', { path: folder });
    await waitForRule(id);
    extension = id;
  }

  function next() {
    while (!isChanging && waiting[0]) {
      const [{ isWithoutUdp, make, fail }] = waiting as [Making];
      if (isWithoutUdp !== (extension !== null)) {
        if (running > 0) return;
        isChanging = true;
        change()
          .catch((error) => (waiting[0]?.isWithoutUdp ? waiting.shift()?.fail(error) : report(error)))
          .finally(() => {
            isChanging = false;
            next();
          });
        return;
      }
      waiting.shift();
      running++;
      waitAtMost(MAKING_LIMIT_MS, make().catch(fail)).finally(() => {
        running--;
        next();
      });
    }
  }

  return Object.freeze({
    /** `make` settles when the element has its page. It begins at once unless the rule has to change. */
    make(isWithoutUdp: boolean, make: () => Promise<unknown>, fail: (error: unknown) => void = report) {
      waiting.push({ isWithoutUdp, make, fail });
      next();
    },
  });
}
