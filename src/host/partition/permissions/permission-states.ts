// What a page reads of its permissions for the microphone, the camera and the screen. The browser itself only knows that
// it asks the application each time, so a site would believe that it must ask the person at each visit.
import { randomBytes } from 'node:crypto';
import type { Page } from '../../api';
import type { MediaKind } from '../../browser/media/media-rights';
import type { Target, TargetOwner } from '../../browser/target';
import { addScriptPair } from './script-pair';

export type StateQuestion = { page: Page | null; kind: MediaKind; url: string; isMainFrame: boolean };
type Asked = { id: string; name: string; url: string; isMainFrame: boolean };

const BINDING = 'askPermissionState';
const KINDS: Record<string, MediaKind> = { microphone: 'audio', camera: 'video' };

export function createPermissionStates(isGranted: (question: StateQuestion) => boolean) {
  const eventName = randomBytes(12).toString('hex'); // no page can guess it, and it lives in this run only

  const inPage = `{
    const { apply, defineProperty } = Reflect, { addEventListener, dispatchEvent } = EventTarget.prototype;
    const { then } = Promise.prototype, Later = Promise, target = performance, Event = CustomEvent;
    const native = globalThis.Permissions?.prototype.query;
    let lastId = 0;
    const ask = (name) => new Later((answer) => {
      const id = '${eventName}' + ++lastId;
      apply(addEventListener, target, [id, ({ detail }) => answer(detail), { __proto__: null, once: true }]);
      apply(dispatchEvent, target, [new Event('${eventName}', { __proto__: null, detail: id + ' ' + name })]);
    });
    if (native) Permissions.prototype.query = new Proxy(native, {
      __proto__: null,
      apply: (call, self, words) => apply(then, apply(call, self, words), [(status) => {
        const name = words[0].name;
        // To the browser no embedded page shares a screen. The host has its own way, and asks each time.
        if (name === 'display-capture' && top === window)
          defineProperty(status, 'state', { __proto__: null, value: 'prompt', configurable: true });
        if (status.state !== 'prompt' || (name !== 'microphone' && name !== 'camera')) return status;
        return apply(then, ask(name), [(isGranted) => {
          if (isGranted) defineProperty(status, 'state', { __proto__: null, value: 'granted', configurable: true });
          return status;
        }]);
      }]),
    });
  }`;
  const isolated = `performance.addEventListener('${eventName}', ({ detail }) => {
    const [id, name] = detail.split(' ');
    ${BINDING}(JSON.stringify({ id, name, url: location.href, isMainFrame: top === self }));
  });`;

  return Object.freeze({
    async prepare(target: Target, owner: TargetOwner) {
      target.on('Runtime.bindingCalled', ({ name: binding, payload, executionContextId: contextId }) => {
        if (binding !== BINDING) return;
        const { id, name, url, isMainFrame } = JSON.parse(payload) as Asked;
        const kind = KINDS[name];
        const detail = kind !== undefined && isGranted({ page: owner.page, kind, url, isMainFrame });
        const expression = `performance.dispatchEvent(new CustomEvent(${JSON.stringify(id)}, { detail: ${detail} }))`;
        target.send('Runtime.evaluate', { contextId, expression }).catch(() => {}); // the document may be gone
      });
      await addScriptPair(target, BINDING, { inPage, isolated });
    },
  });
}
