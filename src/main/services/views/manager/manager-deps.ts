// What the view manager needs of the rest of the application, beyond what its views need.
import type { Page } from '../../../../host/api';
import type { TestOverrides } from '../../../base/development/test-overrides';
import type { Logger } from '../../../base/logging/log';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ServiceRegistry } from '../../registry/registry';
import type { ViewsDeps } from '../views-deps';

export type ViewManagerDeps = ViewsDeps & {
  settings: Pick<SettingsService, 'onChange'>;
  registry: Pick<ServiceRegistry, 'list'>;
  overrides: Pick<TestOverrides, 'noWarmup' | 'hibernateMs' | 'e2e'>;
  storage: ServiceStorage;
  pageDebugger: PageDebugger;
};

/** The rest of the application's part in deleting a service's data. */
export type ServiceStorage = {
  /** Nothing may be written to the service's storage until `cleared`. */
  onStorageClearing(serviceId: string): void;
  onStorageCleared(serviceId: string): void;
  /** Deletes the folder of a service that was not opened in this run. */
  purgePartitionDir(serviceId: string): Promise<void>;
};

/** The debugging protocol of a page, which several features share. */
export type PageDebugger = {
  use(page: Page, name: string, consumer: DebuggerConsumer, log?: Logger): { release(): Promise<void> };
};
export type DebuggerSend = (method: string, parameters?: object) => Promise<unknown>;
/** The page itself, without a session id, or a frame or worker of it. */
export type DebuggerTarget = { readonly sessionId: string | null; readonly type: string };
export type DebuggerConsumer = {
  /** May be called again for the same target. */
  apply(send: DebuggerSend, target: DebuggerTarget): Promise<void>;
  clear?(send: DebuggerSend, target: DebuggerTarget): Promise<void>;
  onEvent?(method: string, parameters: unknown, target: DebuggerTarget): void;
};
