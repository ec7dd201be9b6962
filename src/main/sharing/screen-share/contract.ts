// What the rest of the application may ask of screen sharing.
import type { ScreenShareSourceKind } from '../../../shared/sharing/call-contract';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { ServiceMessagesDeps } from '../../services/views/messages/service-messages';
import type { ScreenShare } from '../../services/views/views-deps';

export type ScreenShareService = Omit<Answering<'screenShare'>, 'status' | 'stop'> &
  Omit<ScreenShare, 'status'> &
  NonNullable<ReturnType<ServiceMessagesDeps['screenShare']>> & {
    status(): {
      readonly enabled: boolean;
      readonly shares: ReadonlyArray<{
        readonly shareId: string;
        readonly instanceId: string;
        readonly serviceName: string;
        readonly sourceKind: ScreenShareSourceKind;
      }>;
    };
    /** One share by its id, or "all". Answers the page's "screenShare:stop": `stop` ends the feature itself. */
    stopSharing(target: string, options?: Parameters<Answering<'screenShare'>['stop']>[1]): unknown;
    readonly onChange: EventSource<'screenShare:state'>;
    /** The vendor has switched sharing off, until the next start. */
    setServerOff(): void;
    start(): void;
    stop(): Promise<void>;
  };
