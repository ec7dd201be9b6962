// What the rest of the application may ask of live view.
import type { AppStatusLiveView } from '../../../shared/online/hub-frames';
import type { InventoryLiveView } from '../../../shared/online/inventory';
import type { ServiceInstance, ServiceLiveView } from '../../../shared/services/service';
import type { LiveViewHubFrame } from '../../../shared/sharing/live-view-frames';
import type { LiveViewHistoryEntry, LiveViewResult, LiveViewStatus } from '../../../shared/sharing/live-view-status';
import type { LiveViewEndReason, LiveViewMode } from '../../../shared/sharing/live-view-vocabulary';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { TeamOwnerPinPort } from './member-port';

type LiveViewOptions = Partial<
  Pick<
    LiveViewStatus,
    'allowWhileLocked' | 'relayOnly' | 'inputPolicy' | 'lanDirect' | 'compat' | 'newServicePermission'
  >
>;

export type LiveViewService = {
  status(): LiveViewStatus;
  /** The first time, and after too many wrong PINs, it takes a new PIN. */
  setEnabled(isWanted: boolean, proof?: { pin?: string; lockSecret?: string }): Promise<LiveViewResult>;
  changePin(current: string, next: string): Promise<LiveViewResult>;
  resetPin(next: string, lockSecret?: string): Promise<LiveViewResult>;
  setOptions(options: LiveViewOptions, lockSecret?: string): Promise<LiveViewResult>;
  setServicePermission(serviceId: string, permission: ServiceLiveView): Promise<ServiceInstance>;
  setAllPermissions(permission: LiveViewMode): Promise<{ changed: number }>;
  history(): LiveViewHistoryEntry[];
  clearHistory(): Promise<void>;

  /** Answers the page's "liveView:stop": `stop` ends the feature itself. */
  stopSession(sid?: string): Promise<void>;
  pauseRemote(sid: string, isPaused: boolean): Promise<void>;
  /** Somebody watches a service. */
  isActive(): boolean;
  readonly onChange: EventSource<'liveView:changed'>;
  handleHubFrame(frame: LiveViewHubFrame): void;
  /** What the hub is told: its own record, and from a service's id to its mode. */
  inventory(): { liveView: InventoryLiveView | null; permissions: Readonly<Record<string, LiveViewMode>> };
  appStatus(): AppStatusLiveView;
  /** A controlled page wanted to open a dialog. */
  onDialog(serviceId: string, text: string): void;
  readonly teamOwnerPin: TeamOwnerPinPort;
  endAll(reason: LiveViewEndReason): Promise<void>;
  /** The history; the PIN stays. */
  clearLocalData(): Promise<void>;
  start(): void;
  stop(): Promise<void>;
};
