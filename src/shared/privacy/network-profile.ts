// A network profile as everybody but its own service sees it, and how its connection is doing. Never holds a secret.
export type NetworkProfileType = 'http' | 'https' | 'socks5' | 'wireguard';

export type NetworkProfile = {
  readonly id: string;
  readonly name: string;
  readonly type: NetworkProfileType;
  readonly host: string | null;
  readonly port: number | null;
  readonly username: string | null;
  readonly hasPassword: boolean;
  readonly hasWireguardConfig: boolean;
  readonly wireguard: {
    readonly address: readonly string[];
    readonly endpoint: string | null;
    readonly dns: readonly string[];
  } | null;
  readonly bypass: readonly string[];
  readonly timezone: string | null;
  readonly acceptLanguage: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
};

export type NetworkProfileStatus = {
  readonly profileId: string;
  readonly state: 'idle' | 'starting' | 'ready' | 'error';
  readonly serviceIds: readonly string[];
  readonly error: { readonly code: string; readonly message: string } | null;
  readonly lastTest: unknown;
  /** Only for WireGuard. */
  readonly tunnel?: { readonly handshakeAt: string | null; readonly rx: number; readonly tx: number } | null;
};
export type NetworkProfileStatuses = Readonly<Record<string, NetworkProfileStatus>>;
