// What screen sharing stands on.
import type { Host, Notifications } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { ToastMessage } from '../../../shared/bridge/ui-messages';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { OsActivationRouter } from '../../desktop/notifications/os-activation-router';
import type { ServiceRegistry } from '../../services/registry/registry';
import type { ViewManager } from '../../services/views/manager/view-manager';

/**
 * The listener gets no value, so it has to read the state anew. Calling what onChange returns ends
 * the listening.
 */
type Changing = { onChange(listener: () => void): Unsubscribe };

/** Some of them use screen sharing themselves, so each is read only at the moment of use. */
export type ScreenShareNeighbours = {
  readonly lock: Changing & { isLocked(): boolean };
  readonly privacyScreen: Changing;
  readonly liveView: { status(): { readonly sessions: ReadonlyArray<{ mode: string; account: string }> } };
};

/**
 * Each Pick names the members that screen sharing may use, so a new use means widening the type
 * here first. For app and notifications the host is narrowed one level deeper, which a Pick on
 * Host alone could not do.
 */
export type ScreenShareDeps = {
  host: Pick<Host, 'createWindow' | 'chooseScreen' | 'setFloatingBar' | 'theme'> & {
    app: Pick<Host['app'], 'platform' | 'windows' | 'focusedWindow'>;
    notifications: Pick<Notifications, 'isSupported' | 'create'>;
  };
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  registry: Pick<ServiceRegistry, 'get' | 'list'>;
  views: Pick<ViewManager, 'displayCaptureContext' | 'gateSources' | 'onGatesChange' | 'pageOf' | 'violation'> & {
    readonly sleep: Pick<ViewManager['sleep'], 'holdAwake'>;
  };
  neighbours: ScreenShareNeighbours;
  activations: Pick<OsActivationRouter, 'register'>;
  showWindow: () => void;
  notifyUser: (toast: ToastMessage) => void;
  /**
   * A function, so the language can be read at the moment a text is made.
   */
  lang: () => Lang;
  /**
   * The test passes the clock of its manual timers here, so that times taken with now and the
   * timers advance together.
   */
  now: () => number;
  timers: Timers;
  log: Logger;
};
