// Sends a page to an address, and elsewhere from there. Now and then it needs a new element for that: when it ended
// while it was being set up, since it has lost a part of that and may hold back the rest for ever; and when its element
// lets calls go where they no longer may.
import type { ProtocolTarget } from '../protocol/protocol';
import type { MainTarget } from './main-target';
import type { PageElement } from './page-element';
import type { PageNavigation } from './page-navigation';

export type PageLoadingDeps = {
  main: MainTarget;
  element: Pick<PageElement, 'run'>;
  navigation: Pick<PageNavigation, 'load' | 'url'>;
  isCrashed: () => boolean;
  /** The page is about to leave, and could not while it waits for an answer. */
  endQuestions: () => void;
  replaceElement: () => void;
  /** Whether calls may use UDP is settled for good when the element is made: false when that was settled otherwise. */
  setCallsOffUdp: (on: boolean) => boolean;
};

export function createPageLoading(deps: PageLoadingDeps) {
  const { main, element, navigation, isCrashed, endQuestions, replaceElement, setCallsOffUdp } = deps;
  let destination: string | null = null; // until then there is only the empty document that every view begins with
  let hasRightElement = true; // for its calls
  let isElementFresh = false; // it took the place of another, and the page's address is not yet its own

  /** `first` comes before all that waits for the page. */
  function beginAnew(first?: Parameters<MainTarget['replace']>[0]) {
    hasRightElement = true;
    isElementFresh = true;
    main.replace(first);
    replaceElement();
  }

  function goElsewhere(command: 'reload' | 'back' | 'forward') {
    endQuestions();
    element.run(command);
  }

  function load(address: string): Promise<void> {
    const ended = new Promise<void>((resolve, reject) => {
      const go = (target: ProtocolTarget) => {
        destination = address;
        endQuestions();
        navigation.load(target, address).then(resolve, reject);
      };
      main.whenReady((target) => {
        if (hasRightElement) return go(target);
        if (destination !== null) destination = address;
        return beginAnew({ run: go, fail: reject });
      }, reject);
    });
    ended.catch(() => {}); // the events decide; nobody has to wait
    return ended;
  }

  return Object.freeze({
    load,
    reload() {
      if (main.isGone) return;
      // The browser would load the empty document again, in place of what is still on its way.
      if (destination === null) return void (isCrashed() && beginAnew());
      const address = isElementFresh ? '' : navigation.url;
      if (hasRightElement && (address !== '' || destination === '')) return goElsewhere('reload');
      load(address || destination).catch(() => {}); // its events tell
    },
    stop: () => element.run('stop'),
    goBack: () => goElsewhere('back'),
    goForward: () => goElsewhere('forward'),
    keepCallsOffUdp(on: boolean) {
      hasRightElement = setCallsOffUdp(on);
      main.whenReady(() => hasRightElement || destination !== null || beginAnew());
    },
    /** A popup comes with the address that its opener has asked for. */
    noteAttached(address: string | null) {
      destination = address;
    },
    noteCommitted() {
      isElementFresh = false;
    },
  });
}
