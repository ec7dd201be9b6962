// What all pieces of the view manager share: the main window, its views, and what stands before them.
import type { Page, Rectangle, View, Window } from '../../../host/api';
import { createEvent, type Event } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';
import { mayAttach, mayShowContent, NO_GATES, type ViewGateSources } from './gates/gate-sources';
import { isPainted } from './life/page-load';
import type { Popup, ViewEntry } from './service-view';

/** What decides who is on screen and who has the keyboard, beside the views themselves. */
export type StageFacts = {
  /** The main window, once there is one. */
  readonly window: Window | null;
  readonly activeId: string | null;
  readonly gates: ViewGateSources;
  readonly isAppLocked: boolean;
  readonly overlayOpen: boolean;
  /** The UI page shows its recovery screen. */
  readonly uiSuspended: boolean;
  readonly isDisposed: boolean;
  /** Where the UI page has room for the active service, in window content; null: nowhere. */
  readonly rendererBounds: Rectangle | null;
  /** The dashboard panel that takes the place of the active service. */
  readonly teamPanel: View | null;
  /** The service that an animated switch leads to; hidden until the animation is over. */
  readonly heldId: string | null;
  /** The service that will be active once the old one has been pictured. */
  readonly comingId: string | null;
  /** The service for which the person writes in the window's own page, since its page is away. It comes back in a pause. */
  readonly writingFor: string | null;
  /** The page that fills the whole window. */
  readonly fullscreenPage: Page | null;
};
type ViewFacts = Pick<ViewEntry, 'isAttached' | 'automation'>;

export type Stage = StageFacts & {
  /** Who is on screen, or has the keyboard, may have to change. */
  readonly changed: Pick<Event<void>, 'on'>;
  /** A view was made, which has not asked for anything yet. */
  readonly opened: Event<ViewEntry>;
  /** Whatever waits for the view or works in it ends. Its page is still there. */
  readonly closing: Event<ViewEntry>;
  /** By service; at most one each, and none that is closing. */
  readonly views: Map<string, ViewEntry>;

  /** The only way to change the facts. It tells, if anything is new. `toldAfter`: they hold at once, but are told only then. */
  change(facts: Partial<StageFacts>, toldAfter?: Promise<unknown>): void;
  /** The same for what a view holds of them. */
  changeView(view: ViewEntry, facts: Partial<ViewFacts>): void;
  /** Whatever changes meanwhile is told once, at the end. Until all of it fits, the wrong page could show for a moment. */
  inOneGo(work: () => void): void;
  /** Tells though no fact is new: a gate answers something else, a page has painted, the window has come to the front. */
  recheck(): void;

  /** Services for which the window's own page holds text that no page has yet. Nobody is told: it counts at an end only. */
  readonly unwritten: readonly string[];
  noteUnwritten(ids: readonly string[]): void;
};

/** Whether anything is new. */
function assign<Target extends object>(target: Target, facts: Partial<Target>): boolean {
  const isNew = (Object.keys(facts) as Array<keyof Target>).some((name) => target[name] !== facts[name]);
  Object.assign(target, facts);
  return isNew;
}

export function createStage(log: Pick<Logger, 'error'>): Stage {
  const onError = (error: unknown) => log.error('pendengar view layanan gagal', { err: error });
  const changed = createEvent<void>(onError);
  let running = 0;
  let isUntold = false;

  function recheck() {
    isUntold = running > 0;
    if (!isUntold) changed.emit();
  }

  const stage: Stage = {
    changed: { on: changed.on },
    opened: createEvent(onError),
    closing: createEvent(onError),
    views: new Map(),
    window: null,
    activeId: null,
    gates: NO_GATES,
    isAppLocked: false,
    overlayOpen: false,
    uiSuspended: false,
    isDisposed: false,
    rendererBounds: null,
    teamPanel: null,
    heldId: null,
    comingId: null,
    writingFor: null,
    fullscreenPage: null,
    unwritten: [],

    change(facts, toldAfter) {
      const isNew = assign<StageFacts>(stage, facts);
      if (toldAfter) void toldAfter.then(recheck, recheck);
      else if (isNew) recheck();
    },
    changeView(view, facts) {
      if (assign<ViewFacts>(view, facts)) recheck();
    },
    inOneGo(work) {
      running++;
      try {
        work();
      } finally {
        running--;
        if (isUntold) recheck();
      }
    },
    recheck,
    noteUnwritten: (unwritten) => void Object.assign(stage, { unwritten }),
  };
  return stage;
}

export const liveWindow = ({ window }: Pick<Stage, 'window'>) => (window && !window.isDestroyed ? window : null);

/** Somebody could see the window's content. */
export const windowDrawn = (window: Window | null) =>
  window !== null && !window.isDestroyed && window.isVisible && !window.isMinimized;
export const isInFront = (window: Window | null) => windowDrawn(window) && window?.isFocused === true;

export const livingView = ({ views }: Pick<Stage, 'views'>, id: string | null): ViewEntry | null =>
  (id === null ? null : views.get(id)) ?? null;

/** Whether work that began with this view is still wanted. */
export const isCurrent = (stage: Stage, view: ViewEntry) => !stage.isDisposed && stage.views.get(view.id) === view;

/** Neither a lock nor the recovery screen hides everything, and there is room for a service. */
const hasOpenRoom = ({ isAppLocked, uiSuspended, rendererBounds }: StageFacts) =>
  !isAppLocked && !uiSuspended && rendererBounds !== null;

/** Whether the view shows once no overlay covers it and no animation leads to it. The keyboard waits for neither. */
export const comesOnScreen = (stage: StageFacts, view: ViewEntry) =>
  hasOpenRoom(stage) &&
  stage.teamPanel === null &&
  view.isAttached &&
  (stage.comingId ?? stage.activeId) === view.id &&
  isPainted(view.load) &&
  view.automation === null &&
  stage.writingFor !== view.id;

/** The same for the team panel. */
export const panelComesOnScreen = (stage: StageFacts) =>
  hasOpenRoom(stage) && stage.teamPanel?.page.isDestroyed === false && !stage.gates.privacyActive();

/** Whether the view shows once no overlay covers it. */
export const wantsVisibleUnderOverlay = (stage: StageFacts, view: ViewEntry) =>
  comesOnScreen({ ...stage, comingId: null }, view) && stage.heldId !== view.id;

/** Whether the view shows: the one verdict, of which those above leave something out. */
export const mayBeSeen = (stage: StageFacts, view: ViewEntry) =>
  !stage.overlayOpen && wantsVisibleUnderOverlay(stage, view);

export const isShown = (stage: StageFacts, view: ViewEntry) =>
  stage.activeId === view.id && !view.isClosing && !view.page.isDestroyed && view.view.isVisible;

/** Somebody at the computer can see the service's page now. */
export function viewOnScreen(stage: Stage, id: string): boolean {
  const view = livingView(stage, id);
  return view !== null && windowDrawn(stage.window) && mayBeSeen(stage, view) && isShown(stage, view);
}

export type PageOwner = { view: ViewEntry; kind: 'view' } | { view: ViewEntry; kind: 'popup'; popup: Popup };

/** The service that a page belongs to; pages of a closing view belong to nobody. */
export function ownerOf({ views }: Pick<Stage, 'views'>, page: Page | null): PageOwner | null {
  if (!page || page.isDestroyed) return null;
  for (const view of views.values()) {
    if (view.page === page) return { view, kind: 'view' };
    for (const popup of view.popups) if (popup.page === page) return { view, kind: 'popup', popup };
  }
  return null;
}

export const attachAllowed = ({ gates }: Stage, id: string) => mayAttach(gates, id);
export const contentBlocked = ({ gates, isAppLocked }: Stage, id: string) => !mayShowContent(gates, id, isAppLocked);
