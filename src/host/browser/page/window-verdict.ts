// What a page waits for when it opens a window: `window.open` answers null for one that the core refuses.
import { waitAtMost } from '../../wait-at-most';
import type { ProtocolTarget } from '../protocol/protocol';

const VERDICT_LIMIT_MS = 2_000;
const FORM_LIMIT_MS = 10_000; // it may also have gone into a window that is there already

/** A site may have the browser turn "http" into "https". */
const withoutScheme = (address: string) => address.replace(/^https?:/, '');

type Opening = { address: string; isRefused: boolean; decided: Promise<void>; decide: () => void };

export function createWindowVerdict() {
  let latest: Opening | null = null;
  let form: { address: string } | null = null;

  return Object.freeze({
    /** A form goes there into a window of its own: told before that opens. */
    expectForm(address: string) {
      const expected = { address: withoutScheme(address) };
      form = expected;
      setTimeout(() => {
        if (form === expected) form = null;
      }, FORM_LIMIT_MS).unref();
    },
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
    /** Of the window that is asked about now. */
    isFormFor(address: string) {
      const isIt = form?.address === withoutScheme(address);
      if (isIt) form = null;
      return isIt;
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
