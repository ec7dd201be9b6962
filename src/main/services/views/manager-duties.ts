// What the life of a view asks of the view manager's own operations: falling asleep, remote viewers and the state that
// a page keeps over its sleep.

import type { FindResult } from '../../../host/api';
import type { ServiceInstance } from '../../../shared/services/service';
import type { LiveViewNoticeKind } from '../../../shared/sharing/live-view-vocabulary';
import type { ServiceView } from './service-view';

export type ManagerDuties = {
  sleep: SleepDuties;
  remote: RemoteDuties;
  sessions: SessionDuties;
  leases: LeaseDuties;
  viewCreated: (view: ServiceView) => void;
  /** The view is about to close: whatever waits for it or works in it ends. */
  viewClosing: (view: ServiceView) => void;
  findResult: (view: ServiceView, result: FindResult) => void;
  /** Mutes the pages and hides the popups while the gates want it so, or another service is chosen. */
  applyGates: (view: ServiceView) => void;
};

/** A service falls asleep by closing its page, which may object. */
export type SleepDuties = {
  documentCommitted: (view: ServiceView) => void;
  /** True lets the page stay. Only a page that is put to sleep may. */
  pageObjects: (view: ServiceView) => boolean;
  processGone: (view: ServiceView) => void;
  /** True: the page was closed for sleep, which is complete now. */
  pageDestroyed: (view: ServiceView) => boolean;
  /** The page is being closed for sleep, so nobody may start to use it. */
  isClosingPage: (view: ServiceView) => boolean;
};

export type RemoteDuties = {
  /** Somebody watches the service from elsewhere. */
  isWatched: (serviceId: string) => boolean;
  isAnyWatched: () => boolean;
  isControlled: (serviceId: string) => boolean;
  notice: (serviceId: string, kind: LiveViewNoticeKind) => void;
  /** Offers a link to the viewer who clicked it. */
  offerUrl: (serviceId: string, address: string, kind: 'popup' | 'external') => void;
  documentReady: (view: ServiceView) => void;
};

export type SessionDuties = {
  /** The address that the page had before it slept, once, and only while it may be opened again. */
  takeAddress: (view: ServiceView, service: ServiceInstance, home: string, wasAsleep: boolean) => string | null;
  rememberAddress: (view: ServiceView) => void;
  /** Forgets all that is kept of the service's pages. */
  drop: (serviceId: string) => void;
};

export type LeaseDuties = {
  /** Automation needs the page. */
  isLeased: (serviceId: string) => boolean;
  /** A feature watches the page. */
  isHeldAwake: (serviceId: string) => boolean;
};
