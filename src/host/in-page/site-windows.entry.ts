// What a site's own code calls to open windows: `window.open`, and clicks by script. The host's script beside it knows
// the answers; they meet at `performance`, under names that the site does not know.
import { LOAD_EVENT, NEW_TREE, SCRIPT_CLICK } from './page-wire';

const { apply, defineProperty, getOwnPropertyDescriptor } = Reflect;
const { dispatchEvent } = EventTarget.prototype;
const { replace } = String.prototype;
const NativeProxy = Proxy;
const NativeEvent = Event;
const NativeCustomEvent = CustomEvent;
const NativeMouseEvent = MouseEvent;
const toText = String;
const meetingPoint = performance;

const TRAITS = ['language', 'languages', 'userAgent', 'appVersion'] as const;
const ALONE = /\bno(?:opener|referrer)\b[^\s,]*/gi;

type NativeOpen = typeof window.open;

export function start(siteEvent: string) {
  /** Cancelled by the host's script: yes. */
  const ask = (question: Event) => !apply(dispatchEvent, meetingPoint, [question]);

  const known = new WeakSet<Window>();
  const isKnown = known.has.bind(known);
  const remember = known.add.bind(known);

  /** new-windows.ts does the same for links, and tells why. */
  function openAlone(open: NativeOpen, self: unknown, words: [string, string, string]): boolean {
    const [address, name, features] = words;
    const others = apply(replace, features, [ALONE, '']);
    if (others === features) return false;
    const options: object = { __proto__: null, cancelable: true, detail: [address, name] };
    if (ask(new NativeCustomEvent(siteEvent + LOAD_EVENT, options))) return false;
    const opened = apply(open, self, [address, '_blank', others]) as Window | null;
    if (opened) opened.opener = null;
    return true;
  }

  const passFor = <T extends object>(native: T, call: (native: T, self: unknown, words: unknown[]) => unknown): T =>
    new NativeProxy(native, { __proto__: null, apply: call } as object);

  // The browser makes the window first and asks later, so the call waits for the verdict before it returns.
  const openWindow = passFor(window.open, (native, self, words) => {
    if (words.length > 2) {
      const [address = '', name = '_blank', features] = words;
      const texts: [string, string, string] = [toText(address), toText(name) || '_blank', toText(features ?? '')];
      if (openAlone(native, self, texts)) return null;
      words = texts;
    }
    const opened = apply(native, self, words) as (Window & typeof globalThis) | null;
    // One that was there already may be on its way to an empty page: what the site sends there next must not wait.
    if (!opened || isKnown(opened)) return opened;
    const options: object = { __proto__: null, cancelable: true };
    if (ask(new NativeEvent(siteEvent, options))) return null;
    remember(opened);
    try {
      lendTraits(opened);
    } catch {} // it shows another site
    return opened;
  });
  window.open = openWindow;
  // In a button's own handler, `open` is the document's. With three words it opens a window.
  Document.prototype.open = passFor(Document.prototype.open, (native, self, words) =>
    words.length > 2 && self === document ? apply(openWindow, window, words) : apply(native, self, words),
  );

  const tell = (event: string, relatedTarget: unknown) => {
    try {
      const options: object = { __proto__: null, relatedTarget };
      ask(new NativeMouseEvent(siteEvent + event, options));
    } catch {} // it is no element
  };
  HTMLElement.prototype.click = passFor(HTMLElement.prototype.click, (native, self, words) => {
    tell(SCRIPT_CLICK, self);
    return apply(native, self, words);
  });
  EventTarget.prototype.dispatchEvent = passFor(dispatchEvent, (native, self, words) => {
    if (words[0] instanceof NativeMouseEvent) tell(SCRIPT_CLICK, self);
    return apply(native, self, words);
  });
  Element.prototype.attachShadow = passFor(Element.prototype.attachShadow, (native, self, words) => {
    const root = apply(native, self, words);
    tell(NEW_TREE, root);
    return root;
  });
}

/**
 * A new window cannot hear whom it is to be while its opener's script goes on with it: until then it answers as its
 * opener does.
 */
function lendTraits({ Navigator: { prototype: owner }, navigator: its }: Window & typeof globalThis) {
  if (!('userAgentData' in navigator)) delete (owner as { userAgentData?: unknown }).userAgentData;
  for (let index = 0; index < TRAITS.length; index++) {
    const name = TRAITS[index]!;
    const known = getOwnPropertyDescriptor(owner, name);
    const untold = toText(its[name]);
    const lent = navigator[name];
    if (!known?.get || untold === toText(lent)) continue;
    const answer = (get: () => unknown, self: unknown, words: []) => {
      const own = apply(get, self, words);
      if (toText(own) === untold) return lent;
      defineProperty(owner, name, known);
      return own;
    };
    defineProperty(owner, name, {
      ...known,
      get: new NativeProxy(known.get, { __proto__: null, apply: answer } as object),
    });
  }
}
