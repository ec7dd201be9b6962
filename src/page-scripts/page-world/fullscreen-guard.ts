// The browser lets a page believe that it fills the screen even when the core refuses. So the core is asked first.
import { GUARD_EVENTS } from './guard-events';
import { apply, dispatch, getterOf, NativeEvent, replaceMethod, setTimer, tellFirstScript } from './natives';
import type { Guard } from './start-guards';

/** Older players use these. They answer nothing. */
const PREFIXED = [
  [Element.prototype, ['webkitRequestFullscreen', 'webkitRequestFullScreen']],
  [HTMLVideoElement.prototype, ['webkitEnterFullscreen', 'webkitEnterFullScreen']],
] as const;

export const guardFullscreen: Guard = (secret) => {
  const ownDocument = document;
  const NativeTypeError = TypeError;
  const isConnected = getterOf(Node.prototype, 'isConnected');

  function mayEnter(element: unknown, refusal: string): boolean {
    if (tellFirstScript(secret + GUARD_EVENTS.mayEnterFullscreen)) return true;
    const target = isConnected(element) ? (element as Element) : ownDocument;
    const options: object = { __proto__: null, bubbles: true, composed: true };
    setTimer(() => dispatch(target, new NativeEvent(refusal, options)), 0);
    return false;
  }

  replaceMethod(Element.prototype, 'requestFullscreen', async (native, element, args) => {
    if (mayEnter(element, 'fullscreenerror')) return apply(native, element, args);
    throw new NativeTypeError('Permissions check failed'); // the browser's own words
  });
  for (const [owner, names] of PREFIXED) {
    for (const name of names) {
      replaceMethod(owner, name, (native, element, args) => {
        if (mayEnter(element, 'webkitfullscreenerror')) apply(native, element, args);
      });
    }
  }
};
