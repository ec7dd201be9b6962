// What the core remembers about one living service view. Nothing of it outlives the view.
import type { Page, View, Window } from '../../../host/api';
import type { CoreNotices } from '../../../shared/services/page-messages';
import type { PageAutomation } from '../../../shared/services/runtime-state';
import type { TitleUnreadStabilizer } from '../registry/title-unread-stabilizer';
import type { PageLoad } from './life/page-load';
import type { ViewDelays } from './life/view-delays';
import type { CrashTracker } from './recovery/crash-tracker';
import type { SlotTimers } from './recovery/slot-timers';
import type { LastUse } from './sleep/last-use';
import type { SleepAttempt } from './sleep/sleep-attempts';

/** It is sent only what its first script knows. */
type ServicePage = Omit<Page, 'send'> & {
  send<Name extends keyof CoreNotices>(name: Name, payload: CoreNotices[Name]): void;
};

/** Times are milliseconds of the time of day. */
export type ViewEntry = {
  /** Of the service. */
  readonly id: string;
  readonly view: View;
  readonly page: ServicePage;
  readonly load: PageLoad;
  readonly delays: ViewDelays;
  readonly retries: SlotTimers;
  readonly crashes: CrashTracker;
  readonly titleUnread: TitleUnreadStabilizer;
  readonly lastUse: LastUse;
  readonly popups: Set<Popup>;
  /** Who waits for the page to be ready. */
  readonly waiters: Set<ViewWaiter>;
  readonly input: InputTimes;
  readonly document: DocumentFacts;

  /** From then on nothing else happens to it. */
  isClosing: boolean;
  /** Hangs in the main window. Changed by the stage alone, as is `automation`. */
  readonly isAttached: boolean;
  /** Host patterns that count as the service's own. */
  allowedHosts: readonly string[];
  /** Automation drives the page, which is hidden meanwhile. */
  readonly automation: PageAutomation | null;
  /** The service is about to fall asleep by itself. */
  sleepAttempt: SleepAttempt | null;
  /** Awake at least until then. */
  prewarmUntil: number | null;
  /** How often its bounds changed. */
  boundsCalls: number;

  /** Its page is told that nobody looks at it. */
  isThrottled: boolean;

  /** When the page was sent to the address that it had before it slept. */
  restoredAt: number | null;
  /** When the page captured the screen without the application's picker. */
  violationAt: number | null;
  /** Who ended the hung page's process. */
  forcedCrash: 'watchdog' | 'user' | null;
  hangToastPending: boolean;
  /** A hang check is scheduled or running. */
  watchdogBusy: boolean;

  /** Pages of this service that have a dialog open. */
  readonly pageDialogSenders: Set<Page>;
  /** Until then the page may still be catching up after a dialog. */
  dialogPendingUntil: number;
};

export type ViewWaiter = { resolve(page: Page): void; reject(error: Error): void };

export type InputTimes = {
  /** The person's last click, key or tap. */
  gestureAt: number | null;
  /** The person's last input of any kind. */
  localAt: number | null;
  /** The last input of a remote viewer. */
  remoteAt: number | null;
  /** Gestures up to then no longer speak for the page: it has left the service's hosts since. */
  activationFloor: number | null;
};

/** The document in the page, and the navigation that may replace it. */
export type DocumentFacts = {
  /** One more for each committed document. */
  docGen: number;
  /** Origin, path and query. */
  docPathQuery: string;
  /** Reached from the same site or by the application itself. */
  lastNavTrusted: boolean;
  /** The page's host while it is outside the service's hosts. */
  offHost: string | null;
  readonly offHostWarned: Set<string>;
  navUrl: string | null;
  /** The origin that asked for the navigation; null: the application did. */
  navInitiator: string | null;
  /** The navigation leaves the service's hosts and was allowed for the person's own click. */
  isLeavingHosts: boolean;
};

export type Popup = {
  readonly window: Window;
  readonly page: Page;
  gestureAt: number | null;
  /** The click that opened it. It may open one link outside in the popup's name. */
  borrowedGesture: { readonly at: number | null; isUsed: boolean } | null;
  hasShownService: boolean;
  /** The page asked for a window of its own size, and waits for what comes of it. */
  readonly isDialog: boolean;
  readonly openerHost: string | null;
  /** Hidden by a gate, not by the person, so it comes back when the gate opens. */
  isHiddenByGate: boolean;
};
