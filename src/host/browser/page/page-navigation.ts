// Where a page is and where it goes. Events and questions keep the order that api.ts promises: a start, the questions,
// the commit, the document, the end.
import type { Frame, NavigationQuestion } from '../../api';
import { createEventSource, createQuestion, createVetoes, type ReportError } from '../../events';
import type { ProtocolTarget } from '../protocol/protocol';
import type { SerialQueue } from '../protocol/serial-queue';
import { toBrowserAddress, toCoreAddress } from '../shell/page-addresses';
import type { DocumentRequest } from '../target';
import type { FrameFact, PageFrames } from './page-frames';

export type PageNavigation = ReturnType<typeof createPageNavigation>;
export type LoadFailure = { code: number; description: string };
export type PageNavigationDeps = {
  frames: PageFrames;
  queue: SerialQueue;
  schemes: ReadonlySet<string>;
  /** Where the page is, by the browser's own word. */
  readAddress: () => Promise<string>;
  /** Why this address could not be loaded, as the router knows it. */
  routeFailure: (address: string) => LoadFailure | null;
  /** What belonged to the old document is over. `isLate`: the new one has already told things about itself. */
  onCommitted: (isLate: boolean) => void;
  report: ReportError;
};
type Load = { address: string; resolve(): void; reject(error: Error): void };
type Aborted = { url: string; code: number; reason: string };
/** How a popup came to be: its opener was asked about this address. */
export type PopupOpening = { address: string; opener: Frame | null };
/** Why a page wants to go elsewhere, and the target that said so. */
type Wish = { reason: string; target: ProtocolTarget };

const SAME_DOCUMENT = /^(?:sameDocument|historySameDocument)$/;
const ERROR_PAGE = 'chrome-error:';
const REPLACED: LoadFailure = { code: -3, description: 'ERR_ABORTED' };
const UNKNOWN_FAILURE: LoadFailure = { code: -2, description: 'ERR_FAILED' };
const CUT_OFF: LoadFailure = { code: -100, description: 'ERR_CONNECTION_CLOSED' };
const REASON_LIMIT_MS = 300; // the reason of a failure comes by another way than the failure
const UNHEARD_MS = 500; // what a page wants may reach the network later than its first answer reaches us
const HISTORY_TRIES = 8;
const HISTORY_PAUSE_MS = 4;
const FIRST_DOCUMENT = /^about:blank#view-\d+$/;

export function createPageNavigation(deps: PageNavigationDeps) {
  const { frames, queue, schemes, readAddress, routeFailure, onCommitted, report } = deps;
  const source = <T = void>() => createEventSource<T>(report);
  const events = {
    started: source<{ url: string; isMainFrame: boolean; isSameDocument: boolean }>(),
    committed: source<{ url: string }>(),
    inPage: source<{ url: string; isMainFrame: boolean }>(),
    frameNavigated: source<{ frame: Frame }>(),
    documentReady: source(),
    loadingStarted: source(),
    loadingStopped: source(),
    loadFinished: source(),
    loadFailed: source<{ code: number; description: string; url: string; isMainFrame: boolean }>(),
  };
  const mayNavigate = createVetoes<NavigationQuestion>(report);
  const mayRedirect = createVetoes<{ address: string; isMainFrame: boolean }>(report);
  const mayLeave = createQuestion<void, boolean | Promise<boolean>>(true, report);

  let url = '';
  let isLoading = false;
  let isLeaving = false;
  let canGoBack = false;
  let canGoForward = false;
  let isCutOff = false;
  let isErrorPage = false;
  let isFirstDocument = true;
  let isReadyTold = false;
  let isFinishTold = false;
  let latestAddress = '';
  let load: Load | null = null;
  let movedInHistory: string | null = null; // the frame that goes back or forward, for the person or by itself
  let objector: string | null = null; // the frame that would rather stay; the browser overrules it
  let opening: PopupOpening | null = null; // until a new popup tells what its page wants
  const askedByPage = new Map<string, Wish>(); // by frame
  const questionable = new Map<string, Wish>(); // the same for the navigation that has begun
  const aborts: Aborted[] = [];
  let onAbort = () => {};

  const isMain = (frameId: string) => frameId === frames.mainFrameId;

  /** Who sends the page to this address by itself; null: nobody, or the question was asked before. */
  function takeInitiator({
    frameId,
    url: address,
    isPosted,
  }: DocumentRequest): Pick<NavigationQuestion, 'initiator' | 'by'> | null {
    const wish = questionable.get(frameId);
    questionable.delete(frameId);
    const frame = frames.find(frameId);
    if (wish) {
      const isAskedByOther = frames.targetOf(frameId) !== wish.target; // a frame in another process
      const asker = isAskedByOther ? frames.find(wish.target.id) : frame;
      const initiator = wish.reason === 'initialFrameNavigation' ? (frame?.parent ?? null) : asker;
      return { initiator, by: resolveMeans(wish.reason) };
    }
    if (!opening || !isMain(frameId) || isSameDocument(opening.address, address)) return null;
    return { initiator: frame?.url ? frame : opening.opener, by: isPosted ? 'form' : 'link' };
  }

  /** Whether a frame that is about to go would rather stay, or one inside it. */
  function takeObjection(frameId: string): boolean {
    let frame = objector === null ? null : frames.find(objector);
    while (frame && frame.nodeId !== frameId) frame = frame.parent;
    if (frame) objector = null;
    return frame !== null;
  }

  function endLoad(failure?: LoadFailure) {
    const ended = load;
    load = null;
    if (failure) ended?.reject(new Error(`${failure.description} (${failure.code}) loading '${ended.address}'`));
    else ended?.resolve();
  }

  function setLoading(isOn: boolean) {
    if (isLoading === isOn) return;
    isLoading = isOn;
    (isOn ? events.loadingStarted : events.loadingStopped).emit();
  }

  /** Both come once for each document, also when it was noticed late. */
  function tellReady() {
    if (isErrorPage || isFirstDocument || isReadyTold) return;
    isReadyTold = true;
    events.documentReady.emit();
  }
  function tellFinished() {
    if (isErrorPage || isFirstDocument || isFinishTold) return;
    isFinishTold = true;
    endLoad();
    events.loadFinished.emit();
  }

  /** The page tells of its new address a moment before the browser has put it into the history. */
  async function readHistory(target: ProtocolTarget, address: string) {
    for (let tries = 0; tries < HISTORY_TRIES; tries++) {
      if (target.isGone) return;
      const history = await target.send('Page.getNavigationHistory').catch(() => null);
      const { currentIndex = 0, entries = [] } = history ?? {}; // while the page changes its process there is none
      // The empty document that every view begins with is none of the user's.
      const first = FIRST_DOCUMENT.test(entries[0]?.url ?? '') ? 1 : 0;
      canGoBack = currentIndex > first;
      canGoForward = currentIndex < entries.length - 1;
      if (entries[currentIndex]?.url === address) {
        // Only everything but the present entry can be forgotten: so not when the page has made entries of its own.
        const isAlone = first === 1 && currentIndex === 1 && entries.length === 2;
        if (isAlone) await target.send('Page.resetNavigationHistory').catch(() => {});
        return;
      }
      await new Promise((resolve) => setTimeout(resolve, HISTORY_PAUSE_MS));
    }
  }

  async function commit(frame: FrameFact, target: ProtocolTarget, isLate = false) {
    frames.navigated(frame, target);
    const known = frames.find(frame.id);
    if (!isMain(frame.id)) {
      if (known) events.frameNavigated.emit({ frame: known });
      return;
    }
    if (isFirstDocument && frame.url === 'about:blank') return;
    isErrorPage = frame.url.startsWith(ERROR_PAGE);
    if (isErrorPage) return fail(frame.unreachableUrl ?? latestAddress);
    isFirstDocument = false;
    objector = null;
    isReadyTold = false;
    isFinishTold = false;
    const address = frame.url + (frame.urlFragment ?? '');
    await readHistory(target, address);
    url = toCoreAddress(address, schemes);
    isCutOff = false;
    onCommitted(isLate);
    events.committed.emit({ url });
    if (known) events.frameNavigated.emit({ frame: known });
  }

  async function fail(browserAddress: string) {
    const address = toCoreAddress(browserAddress, schemes);
    const failure = routeFailure(address) ?? (await findAbort(browserAddress)) ?? UNKNOWN_FAILURE;
    tellFailure(failure, address);
  }

  function tellFailure(failure: LoadFailure, address: string) {
    endLoad(failure);
    events.loadFailed.emit({ ...failure, url: address, isMainFrame: true });
  }

  async function findAbort(address: string): Promise<LoadFailure | null> {
    const find = () => aborts.find((aborted) => aborted.url === address && aborted.code !== REPLACED.code);
    if (!find()) {
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, REASON_LIMIT_MS);
        onAbort = () => {
          if (!find()) return;
          clearTimeout(timer);
          resolve();
        };
      });
      onAbort = () => {};
    }
    const found = find();
    return found ? { code: found.code, description: found.reason } : null;
  }

  /** Tells of a document whose commit nobody heard. Only the browser is asked: a page may answer after its next load. */
  async function catchUp(target: ProtocolTarget) {
    if (url !== '' || isErrorPage) return;
    const address = await readAddress();
    if (/^(?:https?|blob):/.test(address)) await commit({ id: target.id, url: address }, target, true);
  }

  return Object.freeze({
    events,
    mayNavigate,
    mayRedirect,
    mayLeave,
    get url() {
      return url;
    },
    /** The browser's own page about a failed load: nothing that happens there is the site's. */
    get isErrorPage() {
      return isErrorPage;
    },
    get isLoading() {
      return isLoading;
    },
    /** Another document is on its way to a page that still shows the old one. Until then the browser passes no answers on. */
    get isLeaving() {
      return isLeaving;
    },
    get canGoBack() {
      return canGoBack;
    },
    get canGoForward() {
      return canGoForward;
    },
    /** Hears what this target's frames do: the page's own, or those of a cross-site frame. */
    follow(target: ProtocolTarget) {
      target.on('Page.frameRequestedNavigation', ({ frameId, reason, disposition }) => {
        if (disposition === 'currentTab') askedByPage.set(frameId, { reason, target });
      });
      target.on('Page.frameStartedNavigating', (started) => {
        const { frameId, navigationType } = started;
        const isSameDocument = SAME_DOCUMENT.test(navigationType);
        if (navigationType === 'historyDifferentDocument') movedInHistory = frameId;
        else if (movedInHistory === frameId) movedInHistory = null;
        const wish = askedByPage.get(frameId);
        askedByPage.delete(frameId);
        if (wish && !isSameDocument) questionable.set(frameId, wish);
        else questionable.delete(frameId);
        if (FIRST_DOCUMENT.test(started.url)) return;
        if (isMain(frameId) && !isSameDocument) isLeaving = true;
        queue.push(() => {
          const address = toCoreAddress(started.url, schemes);
          if (isMain(frameId) && !isSameDocument) latestAddress = started.url;
          events.started.emit({ url: address, isMainFrame: isMain(frameId), isSameDocument });
          if (isMain(frameId) && !isSameDocument) setLoading(true);
        });
      });
      target.on('Page.frameNavigated', ({ frame }) => {
        if (isMain(frame.id)) isLeaving = false;
        if (!FIRST_DOCUMENT.test(frame.url + (frame.urlFragment ?? ''))) queue.push(() => commit(frame, target));
        // The page went back further than its own history: it was too quick for the empty document to be forgotten.
        else if (!isFirstDocument) target.send('Runtime.evaluate', { expression: 'history.forward()' });
      });
      target.on('Page.navigatedWithinDocument', ({ frameId, url: address }) =>
        queue.push(async () => {
          frames.navigated({ id: frameId, url: address, securityOrigin: 'https:' }, target);
          if (isMain(frameId)) {
            await readHistory(target, address);
            url = toCoreAddress(address, schemes);
          }
          events.inPage.emit({ url: toCoreAddress(address, schemes), isMainFrame: isMain(frameId) });
        }),
      );
      target.on('Page.javascriptDialogOpening', ({ type, frameId }) => {
        if (type === 'beforeunload') queue.push(() => void (objector = frameId));
      });
      if (!isMain(target.id)) return;
      target.on('Page.domContentEventFired', () => {
        if (url === '') queue.push(() => catchUp(target));
        queue.push(tellReady);
      });
      target.on('Page.loadEventFired', () => queue.push(tellFinished));
      target.on('Page.frameStoppedLoading', ({ frameId }) => {
        if (!isMain(frameId)) return;
        isLeaving = false;
        queue.push(() => {
          if (!isLoading) return; // the empty first document
          if (isCutOff) tellFailure(CUT_OFF, toCoreAddress(latestAddress, schemes));
          else endLoad(REPLACED); // still open: it became a download, was refused, or had nothing to show
          isCutOff = false;
          setLoading(false);
        });
      });
    },
    /** A popup can be sent elsewhere before anybody hears its page. Only its requests tell of that. */
    noteOpening(how: PopupOpening) {
      opening = how;
    },
    catchUp(target: ProtocolTarget) {
      setTimeout(() => {
        opening = null;
      }, UNHEARD_MS).unref();
      queue.push(() => catchUp(target));
      const question = { expression: 'document.readyState' };
      target.send('Runtime.evaluate', question).then(
        ({ result: { value } }) =>
          queue.push(() => {
            if (value !== 'loading') tellReady();
            if (value === 'complete') tellFinished();
          }),
        () => {}, // it has gone again
      );
    },
    /** For the partition, which holds back each request of a document. */
    mayLoadDocument(request: DocumentRequest) {
      const { frameId, url: address, isRedirect, isPosted } = request;
      return new Promise<boolean>((resolve) => {
        queue.push(() => {
          const isMainFrame = isMain(frameId);
          if (isRedirect) return resolve(mayRedirect.isAllowed({ address, isMainFrame }));
          const objects = takeObjection(frameId);
          const asked = takeInitiator(request);
          if (asked && !mayNavigate.isAllowed({ address, isMainFrame, isPosted, ...asked })) return resolve(false);
          return resolve(!objects || !(asked || movedInHistory === frameId) || mayLeave.putSlowly());
        });
      });
    },
    /** The page wanted to leave the web. It was stopped, but the core hears of it. */
    noteForeignAddress(address: string, frameId: string) {
      const isMainFrame = isMain(frameId);
      events.started.emit({ url: address, isMainFrame, isSameDocument: false });
      mayNavigate.isAllowed({ address, isMainFrame, initiator: frames.find(frameId), by: 'link', isPosted: false });
    },
    noteAbort(aborted: Aborted) {
      aborts.unshift(aborted);
      aborts.length = Math.min(aborts.length, 5);
      onAbort();
    },
    /** A page with a document keeps it. One that has none yet would stay blank, and nobody would load it again. */
    noteCutOff() {
      isCutOff = url === '' && (isLeaving || load !== null);
    },
    noteGone() {
      isLoading = false;
      endLoad(REPLACED);
    },
    noteDestroyed() {
      url = '';
      isLoading = false;
      endLoad(REPLACED);
    },
    load(target: ProtocolTarget, address: string): Promise<void> {
      endLoad(REPLACED);
      opening = null;
      const ended = new Promise<void>((resolve, reject) => {
        load = { address, resolve, reject };
      });
      const mine = load;
      target
        .send('Page.navigate', {
          url: toBrowserAddress(address, schemes),
        })
        .then(({ isDownload }) => isDownload && load === mine && endLoad(REPLACED))
        .catch(() => load === mine && endLoad(UNKNOWN_FAILURE));
      return ended;
    },
  });
}

function resolveMeans(reason: string): NavigationQuestion['by'] {
  if (reason === 'anchorClick') return 'link';
  return reason.startsWith('formSubmission') ? 'form' : 'script';
}

/** Requests leave out what follows the "#". */
function isSameDocument(one: string, other: string): boolean {
  const [first = '', second] = [one, other].map((address) => address.split('#', 1)[0]);
  return first === second || (URL.canParse(first) && new URL(first).href === second);
}
