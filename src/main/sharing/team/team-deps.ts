// What team access stands on.
import type { Secrets, Session } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { ToastMessage } from '../../../shared/bridge/ui-messages';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { PersistentFailure } from '../../base/storage/json-store';
import type { Timers } from '../../base/timing/timers';
import type { SystemNotificationOptions } from '../../desktop/notifications/system-notice';
import type { AccountService } from '../../online/account/contract';
import type { HubClient } from '../../online/hub/contract';
import type { LockService } from '../../privacy/lock/contract';
import type { ViewManager } from '../../services/views/manager/view-manager';
import type { TeamOwnerPinPort } from '../live-view/member-port';
import type { TeamPanelHost } from './panel/panel-host';

/**
 * Most services are narrowed with `Pick` to the calls that are used, which lets a test stand in
 * for them with small objects. Values that can change while the app runs, such as `lang` and
 * `ownerPin`, are functions and have to be asked each time, not stored.
 */
export type TeamDeps = {
  userData: string;
  appVersion: string;
  /** Of the account API, and of the web dashboard. */
  apiUrl: string;
  appUrl: string;
  isHandoffUrl: (address: string, origin: string) => boolean;
  settings: Pick<SettingsService, 'get'>;
  /**
   * The same three calls that the sent-by journal needs to seal its key.
   */
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  account: Pick<
    AccountService,
    | 'signedInAs'
    | 'onChange'
    | 'accessToken'
    | 'versionUnsupported'
    | 'desktopMe'
    | 'onDesktopMe'
    | 'readAgain'
    | 'webHandoffTeam'
    | 'config'
  >;
  hub: Pick<HubClient, 'teamSupported' | 'onTeamSupportedChange'>;
  /** Read at the moment of use: live view looks at team access, too. */
  ownerPin: () => TeamOwnerPinPort;
  lock: Pick<LockService, 'status' | 'unlock'>;
  privacyScreen: { onChange(listener: () => void): Unsubscribe };
  views: Pick<ViewManager, 'showPanel' | 'onPanelDetached'>;
  /**
   * Asynchronous, so the panel's host can be loaded when it is first needed. The account may
   * change or the service stop during the wait.
   */
  loadPanelHost: () => Promise<TeamPanelHost>;
  fetch: Session['fetch'];
  openBrowser: (address: string) => Promise<unknown>;
  /**
   * `notify` takes the options of a system notification, `notifyUser` a toast, such as the one
   * that says access to a team was revoked.
   */
  notify: (notice: SystemNotificationOptions) => void;
  notifyUser: (notice: ToastMessage) => void;
  showWindow: () => void;
  isWindowFocused: () => boolean;
  onPersistentFailure?: (failure: PersistentFailure) => void;
  lang: () => Lang;
  /**
   * The time of day, which can jump when the clock is set. Use `timers.monotonicMs` to measure a
   * gap.
   */
  now: () => number;
  random: () => number;
  timers: Timers;
  log: Logger;
};
