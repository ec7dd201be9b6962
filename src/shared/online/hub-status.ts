// How the link to the hub is doing.
export type HubConnection =
  | 'unpaired'
  | 'connecting'
  | 'connected'
  /** Connected while the assistant is switched off. */
  | 'paused'
  | 'disconnected'
  /** Another window or computer has taken the link over. */
  | 'replaced'
  | 'revoked';

export type HubDevice = {
  readonly deviceId: string;
  readonly name: string;
  readonly userRef: string;
  readonly pairedAt: string;
  readonly accountId?: string | null;
  readonly desktopClientId?: string | null;
  /** The server's address as assistants know it. */
  readonly knownAddress?: string;
};

/** The flags at the end are only there while they hold. */
export type HubStatus = {
  readonly connection: HubConnection;
  readonly device: HubDevice | null;
  readonly lastConnectedAt: string | null;
  readonly disconnectedAt?: string | null;
  /** In the user's language. */
  readonly lastError: string | null;
  readonly nextRetryAt: string | null;
  readonly hubUrl: string;
  /** Where assistants find the server on this computer, after it has moved and until one has come there. */
  readonly movedTo?: string;
  readonly accountInactive?: true;
  readonly webControlSupported?: true;
  readonly liveViewSupported?: true;
  readonly automationPolicySupported?: true;
};

export type PairResult = { ok: true; device: HubDevice } | { ok: false; error: string; message: string };
