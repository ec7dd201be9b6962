// Gives the keyboard to whom keyboard-owner.ts names. Whoever changes one of the facts calls `update`.
import type { Page, View } from '../../../../host/api';
import type { ServiceView } from '../service-view';
import { comesOnScreen, isInFront, liveWindow, livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { decideKeyboardOwner, type KeyboardFacts } from './keyboard-owner';

export type KeyboardFocus = ReturnType<typeof createKeyboardFocus>;
export type KeyboardFocusDeps = Pick<ViewsDeps, 'host' | 'runtime' | 'timers' | 'onWindowLeft'> & { stage: Stage };
/** What the window's own page tells about itself. */
export type WindowCursor = {
  /** A dialog or menu of it is open, or about to open. */
  hasLayer: boolean;
  hasCursor: boolean;
};

const NO_CURSOR: WindowCursor = Object.freeze({ hasLayer: false, hasCursor: false });
/** A click tells of itself a little after the focus that it moves. */
const CLICK_MS = 50;
/** The window's own page makes room for a service a moment after it was opened from HV Chat or the home screen. */
const ROOM_MS = 300;

export function createKeyboardFocus({ host, runtime, timers, stage, onWindowLeft }: KeyboardFocusDeps) {
  /** Which page the person last chose. */
  let chosen: Page | 'window' | null = null;
  let cursor = NO_CURSOR;
  /** A key was pressed whose command the window's own page has yet to carry out. */
  let isCommandUnderWay = false;
  let letKeysGo: (() => void) | null = null;
  /** Only a page that paints can have the focus. */
  let painting: { view: View; end: () => void } | null = null;
  let latestTurn = 0;
  let isRoomAwaited = false;

  const isHung = ({ id }: ServiceView) => runtime.get(id)?.error?.kind === 'unresponsive';

  /** The pages on screen beside the window's own, the top one first. */
  function pagesOnScreen(): KeyboardFacts<Page>['pages'] {
    const { teamPanel } = stage;
    if (teamPanel) {
      const isComing = stage.serviceArea !== null && !teamPanel.page.isDestroyed && !stage.gates.privacyActive();
      return isComing ? [{ page: teamPanel.page, isHung: false }] : [];
    }
    const view = livingView(stage, stage.comingId ?? stage.activeId);
    if (!view) return [];
    const popups = [...view.popups].filter(({ window, page }) => window.isVisible && !page.isDestroyed).reverse();
    const pages = popups.map(({ page }) => ({ page, isHung: false }));
    return comesOnScreen(stage, view) ? [...pages, { page: view.page, isHung: isHung(view) }] : pages;
  }

  /** The service that comes will bring a popup, which takes the keyboard once it is shown. */
  const isPopupComing = () =>
    [...(livingView(stage, stage.comingId)?.popups ?? [])].some(({ isHiddenByGate }) => isHiddenByGate);

  /** Null: nobody yet. */
  function findOwner(): Page | null {
    const isCovered = stage.isAppLocked || stage.hasUiFailed || cursor.hasLayer;
    if (!isCovered && isPopupComing()) return null;
    const facts = { isCovered, pages: pagesOnScreen(), chosen, hasWindowCursor: cursor.hasCursor };
    const owner = decideKeyboardOwner(facts);
    return owner === 'window' ? (liveWindow(stage)?.page ?? null) : owner;
  }

  /** Popups lie in the same window of the desktop, but count as windows of their own. */
  const isAppInFront = () =>
    isInFront(stage.window) ||
    [...stage.views.values()].some(({ popups }) => [...popups].some(({ window }) => isInFront(window)));

  function keepPainting(page: Page) {
    const view = [stage.teamPanel, ...[...stage.views.values()].map((service) => service.view)].find(
      (candidate) => candidate?.page === page && !candidate.isVisible,
    );
    if (view === painting?.view) return;
    const before = painting;
    painting = view ? { view, end: view.holdRealSize({ restsWhenMinimized: true }) } : null;
    before?.end();
  }

  async function letGoOnceFocused(page: Page) {
    const turn = ++latestTurn;
    await page.whenFocused();
    const isWaitingForCursor = page === stage.window?.page && cursor.hasLayer && !cursor.hasCursor;
    const isWaitingForRoom = isRoomAwaited && stage.serviceArea === null;
    if (turn !== latestTurn || isCommandUnderWay || isWaitingForCursor || isWaitingForRoom) return;
    letKeysGo?.();
    letKeysGo = null;
  }

  function holdKeys() {
    const endEarlier = letKeysGo;
    letKeysGo = host.app.holdKeys(); // for its full time
    endEarlier?.(); // only now, so that no key slips through in between
  }

  function update() {
    const owner = stage.isDisposed ? null : findOwner();
    if (!owner || owner.isDestroyed || !isAppInFront()) return;
    keepPainting(owner);
    if (!owner.isFocused) {
      if (!letKeysGo) holdKeys();
      owner.focus();
    }
    if (letKeysGo) void letGoOnceFocused(owner);
  }

  /** The person goes on in that page; null: in whatever lies on top. */
  function choose(page: Page | null) {
    const wasInWindow = chosen === 'window';
    chosen = page;
    if (wasInWindow) onWindowLeft();
    if (page === null) waitForRoom();
    update();
  }

  function waitForRoom() {
    if (isRoomAwaited || stage.serviceArea !== null || !livingView(stage, stage.activeId) || !isAppInFront()) return;
    isRoomAwaited = true;
    holdKeys();
    timers.after(ROOM_MS, () => {
      isRoomAwaited = false;
      update();
    });
  }

  return Object.freeze({
    update,
    choose,
    /** Notices when the person turns to the page, and when its scripts take the focus. */
    follow(page: Page) {
      page.onFocused(() => void (page !== findOwner() && timers.after(CLICK_MS, update)));
      page.onInput(({ type, isInjected }) => type === 'mouseDown' && !isInjected && choose(page));
    },
    /** The window's own page tells where its cursor is. It does so after each command that it has carried out. */
    noteCursor(hasLayer: boolean, hasCursor: boolean) {
      cursor = { hasLayer, hasCursor };
      isCommandUnderWay = false;
      if (!hasLayer && hasCursor) chosen = 'window';
      update();
    },
    /** Its document is gone. */
    forgetCursor() {
      cursor = NO_CURSOR;
      update();
    },
    /** The window's own page gets a command, and the keys that follow are meant for what it opens. */
    waitForCommand() {
      isCommandUnderWay = true;
      holdKeys();
    },
  });
}
