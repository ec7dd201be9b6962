// What the link to the hub stands on, and what it asks of the other features.
import type { App, Session } from '../../../host/api';
import type { AppInfo } from '../../../shared/app/app-info';
import type { InboxObserver } from '../../../shared/assistant/inbox-observation';
import type { AutomationPolicyFrame } from '../../../shared/assistant/policy-frame';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { AppUpdatePayload, UpdateAvailableFrame } from '../../../shared/online/hub-frames';
import type { InventoryExtras, InventoryTeam } from '../../../shared/online/inventory';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import type { NetworkProfile, NetworkProfileStatuses } from '../../../shared/privacy/network-profile';
import type { CallWire } from '../../../shared/sharing/call-frame';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { ServiceNotification } from '../../desktop/notifications/notification-center';
import type { ServiceRegistry } from '../../services/registry/registry';
import type { ServiceRuntime } from '../../services/registry/runtime';
import type { OwnerGate } from '../owner/contract';
import type { AiLock } from './ai-lock-gate';
import type { SecretStore } from './device/credential-store';
import type { RemoteCommands } from './remote-commands';
import type { HubTiming } from './timing';

type Follow<Value = void> = (listener: (value: Value) => void) => Unsubscribe;
type Changing = { onChange(listener: () => void): Unsubscribe };

/** Some of them use the link themselves, so each but the lock is read only at the moment of use. */
export type HubNeighbours = {
  readonly lock: AiLock & {
    status(): Pick<LockStatus, 'configured' | 'problem'>;
    /** Locks the application also when only services are protected. */
    lockAppNow(reason: 'remote'): unknown;
  };
  readonly account: Changing & { status(): { readonly phase: string }; versionUnsupported(): boolean };
  readonly owner: Pick<OwnerGate, 'state' | 'awaitingEvaluation' | 'onChange'>;
  readonly privacyScreen: Changing & { isActive(): boolean };
  readonly network: { list(): readonly NetworkProfile[]; statuses(): NetworkProfileStatuses };
  readonly sendGuard: Changing & {
    applyPolicy(frame: AutomationPolicyFrame): void;
    readsAllowed(serviceId: string): boolean;
    eventsAllowed(serviceId: string): boolean;
    observeIncoming(serviceId: string, chat: string, atMs: number): void;
    inventoryExtras(serviceId: string): InventoryExtras;
  };
  readonly inboxObserver: InboxObserver;
  readonly updates: HubUpdater;
  readonly liveView: Changing & {
    inventory(): { liveView: unknown; permissions: Readonly<Record<string, unknown>> };
    appStatus(): unknown;
  };
  readonly calls: { hubSnapshot(): readonly CallWire[]; onHubSnapshot(listener: () => void): Unsubscribe };
  readonly screenShare: { setServerOff(): void };
  readonly team: { inventoryTeam(): InventoryTeam | null; onInventoryChange(listener: () => void): Unsubscribe };
};

export type HubUpdater = {
  remoteUpdate(payload: AppUpdatePayload, signal: AbortSignal): Promise<unknown>;
  handleAnnouncement(frame: UpdateAvailableFrame): void;
  appStatus(): unknown;
};

export type HubClientDeps = {
  hubUrl: string;
  userData: string;
  appInfo: Pick<AppInfo, 'version' | 'platform' | 'arch' | 'isPackaged'>;
  /** When the process started. */
  startedAt: number;
  /** As they are saved. */
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>;
  registry: Pick<ServiceRegistry, 'list' | 'get' | 'update' | 'onChange'>;
  runtime: Pick<ServiceRuntime, 'get' | 'onChange'>;
  reloadService(serviceId: string): void;
  onNotification: Follow<ServiceNotification>;
  commands: RemoteCommands;
  neighbours: HubNeighbours;

  secrets: SecretStore;
  fetch: Session['fetch'];
  resolveProxy?: Session['resolveProxy'];
  /** Rejects when the wrong program answers. */
  checkServer?: App['checkServer'];
  /** Finds the hub, or the proxy on the way to it. */
  lookup?: App['lookup'];
  /** The certificates of the authorities to trust, as PEM. */
  tlsCa(): readonly string[];
  onSystemResume: Follow<'resume' | 'unlock'>;
  onSystemSuspend: Follow<'suspend' | 'shutdown'>;
  onNetworkOnline: Follow;

  lang(): Lang;
  now(): number;
  timers: Timers;
  random?: () => number;
  timing?: Partial<HubTiming>;
  log: Logger;
};
