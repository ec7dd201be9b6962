// A network profile as everybody but its own service sees it, and how its connection is doing. Never holds a secret.
export const PROXY_SCHEMES = ['http', 'https', 'socks5'] as const;
export type ProxyScheme = (typeof PROXY_SCHEMES)[number];
export const NETWORK_PROFILE_TYPES = [...PROXY_SCHEMES, 'wireguard'] as const;
export type NetworkProfileType = (typeof NETWORK_PROFILE_TYPES)[number];

export const PROFILE_ID_PATTERN = /^net-[0-9a-f]{6}$/;
export const MAX_PROFILES = 50;
export const MAX_PROFILE_NAME_CHARS = 64;
export const MAX_BYPASS_RULES = 100;
export const WIREGUARD_MAX_BYTES = 16_384;

/** What may be shown of a WireGuard configuration. */
export type WireguardSummary = {
  /** All addresses of the interface, joined by ", ". */
  readonly address: string | null;
  /** Of the first peer. */
  readonly endpoint: string | null;
  readonly dns: readonly string[];
};

export type NetworkProfile = {
  readonly id: string;
  readonly name: string;
  readonly type: NetworkProfileType;
  readonly host: string | null;
  readonly port: number | null;
  readonly username: string | null;
  readonly hasPassword: boolean;
  readonly hasWireguardConfig: boolean;
  readonly wireguard: WireguardSummary | null;
  readonly bypass: readonly string[];
  readonly timezone: string | null;
  readonly acceptLanguage: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
};

/** What a profile is made from, or changed by. A field that is absent keeps its value; null clears it. */
export type ProfileInput = {
  readonly name: string;
  readonly type: NetworkProfileType;
  readonly host?: string | null;
  readonly port?: number | null;
  readonly username?: string | null;
  readonly password?: string | null;
  readonly wireguardConfig?: string | null;
  readonly bypass?: readonly string[];
  readonly timezone?: string | null;
  readonly acceptLanguage?: string | null;
  /** Stands for a configuration that the core has read from a file. */
  readonly wireguardImportToken?: string;
};

/** A configuration that the core has read from a file and keeps for a few minutes. */
export type WireguardImport = {
  readonly token: string;
  readonly fileName: string;
  readonly summary: WireguardSummary & { readonly hasPresharedKey: boolean };
};

/** The message is in the user's language. */
export type NetworkProblem = { readonly code: string; readonly message: string };

/** What the outside world sees of a route. */
export type ProfileTestResult = {
  readonly ok: boolean;
  readonly ip: string | null;
  readonly country: string | null;
  readonly latencyMs: number | null;
  readonly error: NetworkProblem | null;
  readonly testedAt: string;
};

export type NetworkProfileStatus = {
  readonly profileId: string;
  readonly state: 'idle' | 'starting' | 'ready' | 'error';
  readonly serviceIds: readonly string[];
  readonly error: NetworkProblem | null;
  readonly lastTest: ProfileTestResult | null;
  /** Only for WireGuard. */
  readonly tunnel?: { readonly handshakeAt: string | null; readonly rx: number; readonly tx: number } | null;
};
export type NetworkProfileStatuses = Readonly<Record<string, NetworkProfileStatus>>;
