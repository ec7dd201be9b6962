// What the rest of the application may ask of screen sharing.
import type { ScreenShareStatus } from '../../../shared/sharing/screen-share';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { ScreenShare } from '../../services/views/views-deps';

export type ScreenShareService = Omit<ScreenShare, 'status'> & {
  status(): ScreenShareStatus;
  readonly onChange: EventSource<'screenShare:state'>;
  /** One share by its id, or "all". */
  stopSharing(target: string): void;
  /** The vendor has switched sharing off, until the next start. */
  setServerOff(): void;
  start(): void;
  stop(): Promise<void>;
};
