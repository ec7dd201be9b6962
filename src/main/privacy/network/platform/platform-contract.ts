// All that the network profiles need of the desktop, apart from the routes of sessions.
import type { Page, Session } from '../../../../host/api';
import type { Unsubscribe } from '../../../../shared/base/event';
import type { Lang } from '../../../../shared/base/language';
import type { ProxyAuth } from '../endpoints/local-proxy';
import type { ProxyLoginRequest } from '../endpoints/proxy-login';

export type WebRtcPolicy = 'default' | 'disable_non_proxied_udp';
export type LoadResult = { ok: true } | { ok: false; code: number; description: string };

/** A service's page, or one of its popups. What is set before its first load holds for that. */
export type NetworkView = {
  readonly id: number;
  readonly session: Session;
  isDestroyed(): boolean;
  setWebRtcPolicy(policy: WebRtcPolicy): void;
  /** Null: the computer's own. It holds for the whole session, its workers too. */
  setTimezone(timezone: string | null): void;
  /** An Accept-Language value, for scripts and for the headers of the whole session. */
  setLanguage(acceptLanguage: string | null): void;
  onMainFrameLoad(listener: (result: LoadResult) => void): Unsubscribe;
  onDestroyed(listener: () => void): Unsubscribe;
};

/** The names of the headers are in lower case. */
export type FetchResult = { status: number; body: string; headers: Readonly<Record<string, string>> };
export type FetchViaOptions = {
  timeoutMs: number;
  maxBytes: number;
  proxyAuth?: (challenge: { isProxy: boolean; host: string; port: number }) => ProxyAuth | null;
};

export type NetworkPlatform = {
  /** The same object for the same page. */
  view(page: Page): NetworkView;
  /** Held in memory, one for each key. It lets nothing out until it is given a route. */
  testSession(key: string): Session;
  setSecureDns(on: boolean): void;
  setSecureDnsStrict(strict: boolean): void;
  /** Whether the resolver answers. Never fails. */
  checkSecureDns(): Promise<boolean>;
  /** In strict mode a name could not be looked up. */
  onSecureDnsFailed(listener: () => void): Unsubscribe;
  /** Without cookies, cache or redirects. A failure's message names the engine's error. */
  fetchVia(session: Session, address: string, options: FetchViaOptions): Promise<FetchResult>;
  onProxyLogin(handler: (request: ProxyLoginRequest) => ProxyAuth | null): Unsubscribe;
  pickWireguardFile(lang: Lang): Promise<string | null>;
};
