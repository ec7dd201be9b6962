// Which service may use the microphone and the camera, and what came of taking that back.
import type { MediaDeviceKind } from './page-messages';

export type ListedMediaPermission = {
  readonly instanceId: string;
  readonly serviceType: string;
  readonly serviceName: string;
  readonly audio: boolean;
  readonly video: boolean;
  /** Null for permissions given in older versions. */
  readonly grantedAt: string | null;
  readonly inUse: boolean;
};
export type RevokeResult = {
  /** Counts every device of every service. */
  readonly revoked: number;
  readonly stillInUse: boolean;
};
/** An empty label: the browser does not tell its name. */
export type NamedMediaDevice = { readonly kind: MediaDeviceKind; readonly label: string };
