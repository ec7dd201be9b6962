// Lets `window.open` answer null when the core refuses the window. The browser makes the window first and asks later,
// so the call waits for the verdict before it returns.
import { waitAtMost } from '../../wait-at-most';
import type { ProtocolTarget } from '../protocol/protocol';

const VERDICT_LIMIT_MS = 2_000;

/**
 * For the page's own world. The host's script hears the event, and cancels it for a refusal. A new window cannot hear
 * whom it is to be while its opener's script goes on with it: until then it answers as its opener does.
 */
export const askAfterOpening = (eventName: string) => `{
  const { apply, defineProperty, getOwnPropertyDescriptor } = Reflect, toText = String, NativeProxy = Proxy;
  const { dispatchEvent } = EventTarget.prototype, target = performance, Ask = Event;
  const traits = { __proto__: null, language: 0, languages: 0, userAgent: 0, appVersion: 0 };
  const lendTraits = ({ Navigator: { prototype: owner }, navigator: its }) => {
    if (!('userAgentData' in navigator)) delete owner.userAgentData;
    for (const name in traits) {
      const known = getOwnPropertyDescriptor(owner, name), untold = toText(its[name]), lent = navigator[name];
      if (untold === toText(lent)) continue;
      const answer = (get, self, words) => {
        const own = apply(get, self, words);
        if (toText(own) === untold) return lent;
        defineProperty(owner, name, known);
        return own;
      };
      defineProperty(owner, name, { ...known, get: new NativeProxy(known.get, { __proto__: null, apply: answer }) });
    }
  };
  window.open = new Proxy(window.open, {
    __proto__: null,
    apply(call, self, words) {
      const opened = apply(call, self, words);
      const options = { __proto__: null, cancelable: true };
      if (!opened || !apply(dispatchEvent, target, [new Ask('${eventName}', options)])) return null;
      try {
        lendTraits(opened);
      } catch {} // it shows another site
      return opened;
    },
  });
}`;

type Opening = { address: string; isRefused: boolean; decided: Promise<void>; decide: () => void };

export function createWindowVerdict() {
  let latest: Opening | null = null;

  return Object.freeze({
    /** Told before the call returns, and only of new windows: not of those that it finds by their name. */
    follow(target: ProtocolTarget) {
      target.on('Page.windowOpen', ({ url }) => {
        let decide = () => {};
        const decided = new Promise<void>((resolve) => {
          decide = resolve;
        });
        const opening = { address: url, isRefused: false, decided, decide };
        latest = opening;
        // A link opens windows too, and nobody asks about those.
        setTimeout(() => {
          if (latest === opening) latest = null;
        }, VERDICT_LIMIT_MS).unref();
      });
    },
    note(address: string, isAllowed: boolean) {
      if (latest?.address !== address) return;
      latest.isRefused = !isAllowed;
      latest.decide();
    },
    /** Of the window that the page has just opened. */
    async isRefused(): Promise<boolean> {
      const opening = latest;
      if (!opening) return false;
      await waitAtMost(VERDICT_LIMIT_MS, opening.decided);
      if (latest === opening) latest = null;
      return opening.isRefused;
    },
  });
}
