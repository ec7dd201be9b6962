// What live view stands on.

import type { Page } from '../../../host/api';
import type { CommandGiver } from '../../../shared/assistant/activity-entry';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { LiveViewDesktopFrame } from '../../../shared/sharing/live-view-frames';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { PersistentFailure } from '../../base/storage/json-store';
import type { Timers } from '../../base/timing/timers';
import type { OsActivationRouter } from '../../desktop/notifications/os-activation-router';
import type { AccountService } from '../../online/account/contract';
import type { LockService } from '../../privacy/lock/contract';
import type { ServiceRegistry } from '../../services/registry/registry';
import type { ViewManager } from '../../services/views/manager/view-manager';
import type { LiveViewEngine, SessionPorts } from './engine';
import type { LiveViewMemberPort } from './member-port';
import type { NotifierDeps } from './notices/notifier';

/**
 * The listener is given no value, so it has to read the present state itself.
 */
type Changing = { onChange(listener: () => void): Unsubscribe };

/** Some of them use live view themselves, so each is read only at the moment of use. */
export type LiveViewNeighbours = {
  /**
   * The application's lock and the locks of single services are asked separately; `configured`
   * tells whether a lock has been set up at all.
   */
  readonly lock: Changing &
    Pick<LockService, 'unlock' | 'isLocked' | 'isServiceLocked'> & { status(): { configured: boolean } };
  readonly privacyScreen: Changing;
  readonly account: Changing &
    Pick<AccountService, 'versionUnsupported'> & {
      status(): { phase: string; hubSuspended: boolean };
      signedInAs(): { id: string } | null;
    };
  readonly hub: Changing & {
    /**
     * Three answers are possible. A plain test for truth would treat null like false, so compare
     * where the difference matters.
     */
    liveViewSupported(): boolean | null;
    sendLiveViewFrame(frame: LiveViewDesktopFrame): boolean;
  };
  readonly team: {
    /**
     * May be absent, so look before each use.
     */
    readonly liveViewMember?: LiveViewMemberPort | undefined;
    onMemberAccessChange(listener: () => void): Unsubscribe;
  };
};

/**
 * Most members are narrowed to the methods that are needed. A test can then stand in with little,
 * and a new call to a neighbour has to be added here first.
 */
export type LiveViewDeps = {
  userData: string;
  platform: string;
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>;
  registry: Pick<ServiceRegistry, 'get' | 'list' | 'onChange' | 'setLocalFields'>;
  /**
   * Undefined for an id it does not know. For a known one, `aiBusy` may be null or missing, and
   * both must be handled.
   */
  runtime: Changing & { get(id: string): { status: string; aiBusy?: CommandGiver | null } | undefined };
  /**
   * Null where the service has no page, so a crash can be asked about only after that check.
   */
  views: Pick<ViewManager, 'gateSources' | 'onGatesChange'> & { pageOf(id: string): Pick<Page, 'isCrashed'> | null };
  neighbours: LiveViewNeighbours;
  /** Whether the graphics card encodes video, as the browser words it. */
  videoEncoding: () => string | null;
  /** Called when the first viewer comes, or when the hub is to learn what this computer can encode. */
  loadEngine: (ports: SessionPorts) => Promise<LiveViewEngine>;
  notifications: NotifierDeps['notifications'];
  activations: Pick<OsActivationRouter, 'register'>;
  showWindow: () => void;
  onPersistentFailure?: (failure: PersistentFailure) => void;
  /**
   * A function, so that a text made later follows a changed language.
   */
  lang: () => Lang;
  /**
   * Clock and timers are handed in, which lets the tests move time forward by hand.
   */
  now: () => number;
  timers: Timers;
  log: Logger;
};
