// Makes the page see itself as visible and focused as the core says, like a tab of a browser.
import type { PageVisibility } from '../../shared/services/page-messages';
import { GUARD_EVENTS } from './guard-events';
import { apply, dispatch, hearFirstScript, NativeEvent, replaceGetter, replaceMethod } from './natives';
import type { Guard } from './start-guards';

const GETTERS: ReadonlyArray<[name: string, read: (isVisible: boolean) => unknown]> = [
  ['visibilityState', (isVisible) => (isVisible ? 'visible' : 'hidden')],
  ['hidden', (isVisible) => !isVisible],
  ['webkitVisibilityState', (isVisible) => (isVisible ? 'visible' : 'hidden')],
  ['webkitHidden', (isVisible) => !isVisible],
];

export const followVisibility: Guard = (secret) => {
  const ownDocument = document;
  const ownWindow = window;
  const NativeFocusEvent = FocusEvent;
  let state: PageVisibility | null = null;

  const fire = (target: EventTarget, event: Event) => void dispatch(target, event);

  function override(now: PageVisibility) {
    state = now;
    for (const [name, read] of GETTERS) {
      replaceGetter(Document.prototype, name, (native, receiver, args) =>
        receiver === ownDocument ? read(state!.visible) : apply(native, receiver, args),
      );
    }
    replaceMethod(Document.prototype, 'hasFocus', (native, receiver, args) =>
      receiver === ownDocument ? state!.focused : apply(native, receiver, args),
    );
  }

  hearFirstScript(secret + GUARD_EVENTS.setVisibility, (detail) => {
    const next = detail as PageVisibility;
    const last = state;
    if (!last) return override(next); // none of the page's code has run yet
    state = next;
    if (next.visible !== last.visible) {
      const options: object = { __proto__: null, bubbles: true };
      fire(ownDocument, new NativeEvent('visibilitychange', options));
      fire(ownDocument, new NativeEvent('webkitvisibilitychange', options));
    }
    if (next.focused !== last.focused) fire(ownWindow, new NativeFocusEvent(next.focused ? 'focus' : 'blur'));
  });
};
