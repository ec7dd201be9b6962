// What call detection stands on.
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { NotificationCenter } from '../../desktop/notifications/notification-center';
import type { LockService } from '../../privacy/lock/contract';
import type { ServiceRegistry } from '../../services/registry/registry';
import type { ViewManager } from '../../services/views/manager/view-manager';

/**
 * Tells that something changed, not what; listeners read the current value themselves.
 */
type Changing = { onChange(listener: () => void): Unsubscribe };

/**
 * The picks keep the dependence narrow: through them calls can read and follow the settings and
 * the registry but not change them.
 */
export type CallServiceDeps = {
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  registry: Pick<ServiceRegistry, 'get' | 'list' | 'onChange'>;
  /**
   * A service without a state yields undefined, so readers must allow for that, as the reading of
   * titles does.
   */
  runtime: Changing & { get(id: string): ServiceRuntimeState | undefined };
  views: Pick<ViewManager, 'pageOf' | 'activate'> & {
    readonly sleep: Pick<ViewManager['sleep'], 'wake' | 'holdAwake'>;
  };
  notifications: Pick<NotificationCenter, 'mayAnnounce' | 'showSystem' | 'closeSystemByTagPrefix' | 'dropHeld'>;
  /** Each is read only at the moment of use. */
  neighbours: {
    readonly lock: Changing & Pick<LockService, 'isLocked' | 'contentHidden' | 'isServiceLocked'>;
    readonly privacyScreen: Changing & { isActive(): boolean };
  };
  showWindow(): void;
  lang: () => Lang;
  /**
   * The time of day, which may jump when the clock is set. Deadlines and durations use the
   * monotonic clock of `timers`; this one serves to say when a call's state began.
   */
  now: () => number;
  timers: Timers;
  log: Logger;
};
