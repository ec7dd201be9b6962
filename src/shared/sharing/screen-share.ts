// What the window's page learns of screen sharing, and what the picker and the core say to each other.
import type { ScreenShareSourceKind } from './call-contract';

export type ScreenShareFrameKind = 'main' | 'subframe' | 'popup';

export type ScreenShareView = {
  readonly shareId: string;
  /** The service that shows it to others. */
  readonly instanceId: string;
  readonly serviceType: string;
  readonly serviceName: string;
  readonly frameKind: ScreenShareFrameKind;
  readonly sourceKind: ScreenShareSourceKind;
  /** The name of a shared service. Empty for screens and windows: the desktop does not tell theirs. */
  readonly sourceLabel: string;
  /** Milliseconds since 1970. */
  readonly startedAt: number;
};

export type ScreenShareStatus = {
  readonly available: boolean;
  readonly enabled: boolean;
  readonly disabledReason: 'setting' | 'server' | null;
  /** The oldest first. */
  readonly shares: readonly ScreenShareView[];
  readonly pickerOpen: boolean;
  /** Services that captured without the picker; they may not share until the next start. */
  readonly blocked: readonly string[];
};

export type ScreenSharePickerRequest = {
  readonly requestId: string;
  readonly serviceName: string;
  /** Of a frame or popup that asks; null for the service's own page. */
  readonly frameHost: string | null;
  readonly tabs: readonly ScreenShareSourceKind[];
  /** Somebody controls another service from elsewhere. */
  readonly remoteSessionElsewhere: boolean;
  /** Milliseconds since 1970. */
  readonly expiresAt: number;
};

export type ScreenShareSource = {
  readonly token: string;
  readonly kind: ScreenShareSourceKind;
  readonly label: string;
  readonly detail: string | null;
  /** A data address. */
  readonly thumbnail: string | null;
};
export type ScreenShareSourceList = {
  readonly state: 'ok' | 'empty' | 'unavailable';
  readonly sources: readonly ScreenShareSource[];
  /** When it is worth asking again. */
  readonly nextRefreshMs: number;
};

export type ScreenShareChoice = { readonly requestId: string; readonly token: string };
export type ScreenShareRefusal = 'not_found' | 'invalid_source' | 'no_local_input';
export type ScreenShareChoiceAnswer = { ok: true } | { ok: false; reason: ScreenShareRefusal };

/** The picker's own way to the core. */
export const PICKER_REQUESTS = ['screenShare:sources', 'screenShare:choose', 'screenShare:cancel'] as const;
export const PICKER_EVENTS = ['screenShare:request'] as const;
export type PickerBridge = {
  invoke(name: 'screenShare:sources', requestId: string, tab: ScreenShareSourceKind): Promise<ScreenShareSourceList>;
  invoke(name: 'screenShare:choose', choice: ScreenShareChoice): Promise<ScreenShareChoiceAnswer>;
  invoke(name: 'screenShare:cancel', requestId: string): Promise<void>;
  on(name: 'screenShare:request', listener: (request: ScreenSharePickerRequest) => void): () => void;
};
