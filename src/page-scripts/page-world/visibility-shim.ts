// Makes the page see itself as visible and focused as the core says, like a tab of a browser.
import type { ToldVisibility } from '../../shared/services/page-messages';
import { GUARD_EVENTS } from './guard-events';
import { apply, dispatch, hearFirstScript, listen, NativeEvent, replaceGetter, replaceMethod } from './natives';
import type { Guard } from './start-guards';

const { stopImmediatePropagation } = Event.prototype;
const GETTERS: ReadonlyArray<[name: string, read: (isVisible: boolean) => unknown]> = [
  ['visibilityState', (isVisible) => (isVisible ? 'visible' : 'hidden')],
  ['hidden', (isVisible) => !isVisible],
  ['webkitVisibilityState', (isVisible) => (isVisible ? 'visible' : 'hidden')],
  ['webkitHidden', (isVisible) => !isVisible],
];

export const installVisibilityShim: Guard = (secret) => {
  const ownDocument = document;
  const ownWindow = window;
  const NativeFocusEvent = FocusEvent;
  let state: ToldVisibility | null = null;
  let isLeaving = false;

  const isVisible = () => state!.visible && !isLeaving;

  function change(next: ToldVisibility, leaves: boolean) {
    const wasVisible = isVisible();
    const wasFocused = state!.focused;
    state = next;
    isLeaving = leaves;
    if (isVisible() !== wasVisible) {
      const options: object = { __proto__: null, bubbles: true };
      dispatch(ownDocument, new NativeEvent('visibilitychange', options));
      dispatch(ownDocument, new NativeEvent('webkitvisibilitychange', options));
    }
    if (next.focused !== undefined && next.focused !== wasFocused) {
      dispatch(ownWindow, new NativeFocusEvent(next.focused ? 'focus' : 'blur'));
    }
  }

  function override(now: ToldVisibility) {
    state = now;
    for (const [name, read] of GETTERS) {
      replaceGetter(Document.prototype, name, (native, receiver, args) =>
        receiver === ownDocument ? read(isVisible()) : apply(native, receiver, args),
      );
    }
    if (now.focused !== undefined) {
      replaceMethod(Document.prototype, 'hasFocus', (native, receiver, args) =>
        receiver === ownDocument ? state!.focused : apply(native, receiver, args),
      );
    }
    // The browser's own news says whether the view paints, which is not the page's business.
    for (const name of ['visibilitychange', 'webkitvisibilitychange']) {
      listen(ownWindow, name, (event) => event.isTrusted && apply(stopImmediatePropagation, event, []), true);
    }
    // Sites save their state when they turn hidden, and count on that happening before the document goes.
    listen(ownWindow, 'pagehide', (event) => event.isTrusted && change(state!, true), true);
    listen(ownWindow, 'pageshow', (event) => event.isTrusted && change(state!, false), true);
  }

  hearFirstScript(secret + GUARD_EVENTS.setVisibility, (detail) => {
    if (state) change(detail as ToldVisibility, isLeaving);
    else override(detail as ToldVisibility); // none of the page's code has run yet
  });
};
