// Gives the keyboard to whom keyboard-owner.ts names, after each change of the stage. For the other facts, such as a popup
// that has closed, there is `update`.
import type { HeldKeys, Page } from '../../../../host/api';
import { isHung } from '../life/page-load';
import {
  comesOnScreen,
  contentBlocked,
  isInFront,
  liveWindow,
  livingView,
  panelComesOnScreen,
  type Stage,
} from '../stage';
import type { ViewsDeps } from '../views-deps';
import { createKeepPainting } from './keep-painting';
import { decideKeyboardOwner, type KeyboardFacts } from './keyboard-owner';
import type { StandIns } from './stand-ins';

export type KeyboardFocus = ReturnType<typeof createKeyboardFocus>;
export type KeyboardFocusDeps = {
  application: Pick<ViewsDeps, 'host' | 'timers' | 'askCursor'>;
  stage: Stage;
  standIns: Pick<StandIns, 'begin' | 'isNeeded' | 'handOver' | 'noteClick'>;
};
/** What the window's own page tells about itself. */
type WindowCursor = {
  /** It is still at what the person did last, and keys wait for where that leads. */
  isAtWork: boolean;
  /** A dialog or menu of it is open, or about to open. */
  hasLayer: boolean;
  hasCursor: boolean;
};

const NO_CURSOR: WindowCursor = Object.freeze({ isAtWork: false, hasLayer: false, hasCursor: false });
/** A click tells of itself a little after the focus that it moves. */
const CLICK_MS = 50;

export function createKeyboardFocus({ application, stage, standIns }: KeyboardFocusDeps) {
  const { host, timers, askCursor } = application;
  const keepPainting = createKeepPainting(stage);
  /** Which page the person last chose. */
  let chosen: Page | 'window' | null = null;
  /** The same without the window's own. */
  let chosenBeside: Page | null = null;
  let cursor = NO_CURSOR;
  let latestQuestion = 0;
  let waiting: HeldKeys | null = null;
  /** It has the focus though it was not given to it: by a click that has yet to be told, or by a script. */
  let visited: Page | null = null;
  /** The window has come to the front, or the focus has left a popup, and no page has it yet. */
  let isOnItsWay = false;
  /** Its own page has got the focus. A control that the Tab key leads to may get it only after that. */
  let isControlComing = false;
  let latestTurn = 0;
  /** Who got the keyboard last, and which service was in front. */
  let given: { owner: Page | null; inFront: string | null } = { owner: null, inFront: null };

  /** The pages on screen beside the window's own, the top one first. */
  function pagesOnScreen(): KeyboardFacts<Page>['pages'] {
    const { teamPanel } = stage;
    if (teamPanel) {
      return panelComesOnScreen(stage) ? [{ page: teamPanel.page, isHung: false }] : [];
    }
    const view = livingView(stage, stage.comingId ?? stage.activeId);
    if (!view) return [];
    const popups = [...view.popups].filter(({ window, page }) => window.isVisible && !page.isDestroyed).reverse();
    const pages = popups.map(({ page }) => ({ page, isHung: false }));
    return comesOnScreen(stage, view) ? [...pages, { page: view.page, isHung: isHung(view.load) }] : pages;
  }

  /** A popup takes the keyboard once it is shown: with the service that comes, or when a dialog has faded away. */
  function isPopupComing(): boolean {
    const view = livingView(stage, stage.comingId ?? (stage.overlayOpen ? stage.activeId : null));
    if (!view || stage.teamPanel || contentBlocked(stage, view.id)) return false;
    return [...view.popups].some(({ isHiddenByGate }) => isHiddenByGate);
  }

  /** Null: nobody yet. */
  function findOwner(): Page | null {
    const isCovered = stage.isAppLocked || stage.uiSuspended || cursor.hasLayer;
    if (!isCovered && isPopupComing()) return null;
    const facts = { isCovered, pages: pagesOnScreen(), chosen, hasWindowCursor: cursor.hasCursor };
    const owner = decideKeyboardOwner(facts);
    return owner === 'window' ? (liveWindow(stage)?.page ?? null) : owner;
  }

  /** The service stays on screen until it has been pictured. To hide it can move the focus once more. */
  const isMakingRoom = () =>
    stage.overlayOpen && (livingView(stage, stage.activeId)?.view.isVisible || stage.teamPanel?.isVisible);

  /** Popups lie in the same window of the desktop, but count as windows of their own. */
  const isAppInFront = () =>
    isInFront(stage.window) ||
    [...stage.views.values()].some(({ popups }) => [...popups].some(({ window }) => isInFront(window)));

  async function letGoOnceFocused(page: Page) {
    const turn = ++latestTurn;
    await page.whenFocused();
    if (turn === latestTurn) await standIns.handOver(page);
    if (turn !== latestTurn || !waiting || cursor.isAtWork) return;
    const isOwnPage = page === stage.window?.page;
    if (isOwnPage && cursor.hasLayer && (!cursor.hasCursor || isMakingRoom())) return;
    waiting.letGo();
    waiting = null;
  }

  function holdKeys() {
    const earlier = waiting;
    waiting = host.app.holdKeys(); // for its full time
    earlier?.letGo(); // only now, so that no key slips through in between
  }

  function update() {
    if (stage.isDisposed || !isAppInFront() || visited?.isFocused) return;
    const owner = findOwner();
    if (!owner && !waiting) holdKeys();
    if (!owner || owner.isDestroyed) return;
    const ownPage = liveWindow(stage)?.page;
    if (isOnItsWay && owner !== ownPage) return; // the Tab key may lead it elsewhere
    if (cursor.isAtWork && ownPage?.isFocused && owner !== ownPage) return; // it may be about to open something
    keepPainting(owner);
    const inFront = stage.comingId ?? stage.activeId;
    if (owner !== given.owner || inFront !== given.inFront) host.app.dropEarlierKeys();
    given = { owner, inFront };
    if (owner === ownPage && inFront !== null) standIns.begin(inFront);
    if (!waiting && (!owner.isFocused || standIns.isNeeded(owner))) holdKeys();
    owner.focus(); // also if it has the focus already: the host goes by this when it has to give it back
    if (waiting) void letGoOnceFocused(owner);
  }

  /** To move the focus away and back would close a menu that the click has opened. */
  function waitForClick(page: Page) {
    if (page === visited || page === findOwner()) return;
    visited = page;
    timers.after(CLICK_MS, () => {
      if (visited !== page) return;
      visited = null;
      update();
    });
  }

  /** What the window's own page says counts once it has heard of everything that has happened until now. */
  function ask({ isLeft }: { isLeft: boolean }) {
    const question = ++latestQuestion;
    queueMicrotask(() => askCursor({ question, isLeft }));
  }

  function waitForWindow() {
    cursor = { ...cursor, isAtWork: true };
    holdKeys();
    ask({ isLeft: false });
  }

  /** What had the focus may be hidden: nobody would hear a key. */
  function waitForArrival() {
    isOnItsWay = true;
    holdKeys();
    timers.after(CLICK_MS, () => {
      isOnItsWay = false;
      update();
    });
  }

  /** Its own page has the focus though nobody gave it: by a click, or by the Tab key that led out of a service. */
  function askVisitedWindow() {
    const page = liveWindow(stage)?.page;
    if (!page?.isFocused || findOwner() === page) return;
    isControlComing = true;
    waitForWindow();
  }

  /** The person goes on in that page; null: in whatever lies on top. */
  function choose(page: Page | null) {
    const wasInWindow = chosen === 'window';
    chosen = page;
    chosenBeside = page;
    visited = null;
    isOnItsWay = false;
    if (wasInWindow) ask({ isLeft: true });
    const lacksRoom = stage.rendererBounds === null && livingView(stage, stage.activeId) !== null;
    if (page === null && lacksRoom && isAppInFront()) waitForWindow();
    update();
  }

  return Object.freeze({
    update,
    choose,
    /** Where the person is beside the window's own page, also while a field there has the cursor. */
    pageInUse(): Page | null {
      const pages = pagesOnScreen().map(({ page }) => page);
      return pages.find((page) => page === chosenBeside) ?? pages[0] ?? null;
    },
    /** Notices when the person turns to the page, and when its scripts take the focus. */
    follow(page: Page) {
      page.onFocused(() => waitForClick(page));
      page.onInput(({ type, isInjected }) => {
        if (type !== 'mouseDown' || isInjected) return;
        standIns.noteClick(page);
        choose(page);
      });
    },
    /** The window's own page tells where its cursor is. `question`: the last one that it has heard; 0: none yet. */
    noteCursor(question: number, hasLayer: boolean, hasCursor: boolean) {
      if (question !== 0 && question !== latestQuestion) return;
      const isTooEarly = isControlComing && !hasLayer && !hasCursor;
      isControlComing = false;
      if (isTooEarly) {
        const asked = latestQuestion;
        timers.after(CLICK_MS, () => asked === latestQuestion && waitForWindow());
        return;
      }
      const isChosen = cursor.isAtWork || liveWindow(stage)?.page?.isFocused === true;
      cursor = { isAtWork: false, hasLayer, hasCursor };
      if (!hasLayer && hasCursor && isChosen) chosen = 'window';
      update();
    },
    askVisitedWindow,
    /** It comes to the front. If that was by a click, the page that was clicked has yet to tell of it. */
    noteWindowFocused() {
      const page = liveWindow(stage)?.page;
      askVisitedWindow();
      const focused = pagesOnScreen().find((one) => one.page.isFocused);
      if (focused) waitForClick(focused.page);
      else if (!page?.isFocused) waitForArrival();
    },
    /** Its document is gone. */
    forgetCursor() {
      cursor = NO_CURSOR;
      update();
    },
    /** The window's own page gets a command, a key or a click, and the keys that follow are meant for what it opens. */
    waitForWindow,
  });
}
