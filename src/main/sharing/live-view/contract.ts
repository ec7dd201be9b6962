// What the rest of the application may ask of live view.
import type { AppStatusLiveView } from '../../../shared/online/hub-frames';
import type { InventoryLiveView } from '../../../shared/online/inventory';
import type { LiveViewHubFrame } from '../../../shared/sharing/live-view-frames';
import type { LiveViewEndReason, LiveViewMode } from '../../../shared/sharing/live-view-vocabulary';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { TeamOwnerPinPort } from './member-port';

export type LiveViewService = Omit<Answering<'liveView'>, 'stop'> & {
  /** Answers the page's "liveView:stop": `stop` ends the feature itself. */
  stopSession: Answering<'liveView'>['stop'];
  /** Somebody watches a service. */
  isActive(): boolean;
  readonly onChange: EventSource<'liveView:changed'>;
  handleHubFrame(frame: LiveViewHubFrame): void;
  /** What the hub is told: its own record, and from a service's id to its mode. */
  inventory(): { liveView: InventoryLiveView | null; permissions: Readonly<Record<string, LiveViewMode>> };
  appStatus(): AppStatusLiveView;
  readonly teamOwnerPin: TeamOwnerPinPort;
  endAll(reason: LiveViewEndReason): Promise<void>;
  /** The history; the PIN stays. */
  clearLocalData(): Promise<void>;
  start(): void;
  stop(): Promise<void>;
};
