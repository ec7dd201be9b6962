// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { createShellViews, type ViewPlace } from './shell-views';

setFlagsFromString('--expose-gc');
const tidyUp = runInNewContext('gc') as () => void;

const PLACE: ViewPlace = { x: 0, y: 0, width: 9, height: 9, layer: 1, look: 'shown', background: '#fff' };

/** The page of the view asks something; nobody here holds the question afterwards. */
function ask(element: Element): WeakRef<object> {
  const question = { dialog: {} };
  element.dispatchEvent(Object.assign(new Event('dialog', { cancelable: true }), question));
  return new WeakRef(question.dialog);
}

test('the last question of a page that has gone is never forgotten, or the browser would end the window', async () => {
  Object.assign(HTMLElement.prototype, { request: { createWebRequestInterceptor: () => new EventTarget() } });
  const views = createShellViews(() => {}) as Record<string, (...args: unknown[]) => unknown>;
  views['createView']?.(1, 'persist:a', PLACE);
  const element = document.querySelector('controlledframe')!;
  const answered = ask(element);
  views['removeView']?.(1);
  const late = ask(element);
  const isForgotten = () => {
    tidyUp();
    return answered.deref() === undefined;
  };
  await expect.poll(isForgotten).toBe(true);
  assert.ok(late.deref());
});
