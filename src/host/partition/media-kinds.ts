// The browser asks for "media" without saying whether it means camera or microphone. So a page's call is watched,
// and its kinds arrive just before the question.
import { randomBytes } from 'node:crypto';
import { ISOLATED_WORLD } from '../browser/first-scripts';
import type { Target } from '../browser/target';

export type MediaKind = 'video' | 'audio';
export type MediaCall = { kinds: readonly MediaKind[]; url: string; isMainFrame: boolean };

const BINDING = 'tellMediaCall';
const WAIT_MS = 150;
const VALID_MS = 5_000;
const UNKNOWN: Pick<MediaCall, 'kinds'> = { kinds: ['video', 'audio'] };

export function createMediaKinds() {
  const eventName = randomBytes(12).toString('hex'); // no page can guess it, and it lives in this run only
  let last: { call: MediaCall; at: number } | null = null;
  let wake: (() => void) | null = null;

  // The page's own world: a proxy of the native function still looks and behaves like it.
  const inPage = `{
    const { apply } = Reflect, { dispatchEvent } = EventTarget.prototype, target = performance, Event = CustomEvent;
    const native = globalThis.MediaDevices?.prototype.getUserMedia;
    if (native) MediaDevices.prototype.getUserMedia = new Proxy(native, {
      apply(call, self, words) {
        try {
          const { video, audio } = words[0] ?? {};
          apply(dispatchEvent, target, [new Event('${eventName}', { detail: (video ? 'video ' : '') + (audio ? 'audio' : '') })]);
        } catch {}
        return apply(call, self, words);
      },
    });
  }`;
  const isolated = `performance.addEventListener('${eventName}', ({ detail }) =>
    ${BINDING}(JSON.stringify({ kinds: detail.split(' ').filter(Boolean), url: location.href, isMainFrame: top === self })));`;

  return Object.freeze({
    async prepare(target: Target) {
      target.on('Runtime.bindingCalled', ({ name, payload }) => {
        if (name !== BINDING) return;
        last = { call: JSON.parse(payload), at: Date.now() };
        wake?.();
      });
      await Promise.all([
        target.send('Runtime.enable'),
        target.send('Runtime.addBinding', { name: BINDING, executionContextName: ISOLATED_WORLD }),
        target.send('Page.addScriptToEvaluateOnNewDocument', { worldName: ISOLATED_WORLD, source: isolated }),
        target.send('Page.addScriptToEvaluateOnNewDocument', { source: inPage }),
      ]);
    },
    /** The call that led to a question; without one both kinds are asked for. */
    async take(): Promise<Partial<MediaCall> & Pick<MediaCall, 'kinds'>> {
      if (!last) {
        await new Promise<void>((resolve) => {
          wake = resolve;
          setTimeout(resolve, WAIT_MS).unref();
        });
        wake = null;
      }
      const taken = last;
      last = null;
      return taken && Date.now() - taken.at < VALID_MS ? taken.call : UNKNOWN;
    },
  });
}
