// The contract between the application and a feature: what it is given, and what it brings. Each file beside this one
// wires a feature with a function from the one to the other; its return type makes a misspelt member an error.
import type { Host } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { RequestFeature } from '../../../shared/bridge/ui-messages';
import type { TestOverrides } from '../../base/development/test-overrides';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { Push } from '../../base/ui-parts/event-pusher';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { MainWindowController } from '../../desktop/window/main-window';
import type { FeatureHook } from '../../services/views/hooks/feature-hook';
import type { Diagnostics } from '../diagnostics/diagnostics';
import type { FinishFirst } from '../quit/finish-first';
import type { QuitGate } from '../quit/quit-gate';
import type { Restart } from '../quit/restart';
import type { UpdateInstall } from '../quit/update-install';
import type { WipeAskedBy } from '../quit/wipe-local-data';
import type { Servers } from '../startup/servers';
import type { Core } from '../wiring/create-core';
import type { DesktopParts } from '../wiring/desktop-parts';
import type { FeatureName, Features } from './feature-list';

/** Everything that a feature can stand on. The browser does not run yet: acting begins with `start`. */
export type FeatureDeps = {
  host: Host;
  servers: Servers;
  environment: Readonly<Record<string, string | undefined>>;
  overrides: TestOverrides;
  userData: string;
  /** Settings, services, their views and sign-ins. */
  core: Core;
  /** Notifications, tray, badge and keyboard. */
  desktop: DesktopParts;
  /**
   * The other features; each is made when it is first read. Of two that use each other, one reads the other at the
   * moment of use: `() => features.hub`.
   */
  features: Features;
  /** Null until it is made. */
  mainWindow: () => MainWindowController | null;
  showWindow: () => void;
  push: Push;
  gate: QuitGate;
  restart: Restart;
  updateInstall: UpdateInstall;
  /** A quit waits for this work. */
  finishFirst: FinishFirst;
  /** Before somebody else uses this computer. Fails when something was left behind. */
  wipeLocalData: (askedBy: WipeAskedBy) => Promise<void>;
  diagnostics: Diagnostics;
  lang: () => Lang;
  /** The time of day in milliseconds. */
  now: () => number;
  timers: Timers;
  log: Logger;
};

/** `service` is what others find in `features`; `ui` answers the page's groups of `Requests` and tells it the news. */
export type Feature<Service, Requests extends RequestFeature = never> = FeatureLife & {
  readonly service: Service;
} & ([Requests] extends [never] ? { readonly ui?: never } : { readonly ui: UiPartsOf<Requests> });

/** Everything is optional: most features need little of it. */
export type FeatureLife = {
  /** Takes part in every service view. */
  readonly viewHook?: FeatureHook;

  /** Reads what is sealed: the keyring has answered, and there is no window and no view yet. The start waits for it. */
  readonly load?: () => void | Promise<void>;

  // Features start one after the other once the main window was made, and stop all at once.
  /** These must have started, or this one stays off. */
  readonly needs?: readonly FeatureName[];
  /** Nobody waits for what it begins. */
  readonly start?: () => void;
  /** The application waits a few seconds for it. Also called when it never started. */
  readonly stop?: () => void | Promise<void>;
  /** Service views cannot do without it, so it stops only when they are gone. */
  readonly carriesViews?: boolean;

  // Around the installation of an update, which replaces the program's files.
  readonly pauseForUpdate?: () => Promise<void>;
  /** The update was not installed after all. */
  readonly resumeAfterUpdate?: () => void;

  // Somebody else takes over this computer's data, which is wiped before.
  /** Before the services are removed: that must not reach the former owner's other computers. */
  readonly stopSharing?: () => Promise<void>;
  readonly clearLocalData?: () => void | Promise<void>;
};
