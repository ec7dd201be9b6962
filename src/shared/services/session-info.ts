// What the core knows of a service's sign-ins, as the settings of that service show it.
import type { PageVisibilityMode } from './service-options';

export const SESSION_EVENT_KINDS = [
  'cookie_removed',
  'logout_suspected',
  'logged_out',
  'logged_in',
  'cookies_persisted',
  'session_cookies_dropped',
  'sleep',
  'sleep_held',
  'wake',
  'session_restored',
  'storage_cleared',
  'snapshot_discarded',
  'ua_changed',
  'url_changed',
  'network_changed',
  'app_start',
  'app_exit',
] as const;
export type SessionEventKind = (typeof SESSION_EVENT_KINDS)[number];

/** Removals that may mean that the site signed its user out. */
export const LOGOUT_CAUSES = ['explicit', 'expired', 'evicted', 'expired-overwrite'] as const;
export type LogoutCause = (typeof LOGOUT_CAUSES)[number];

/** What a cookie that holds a sign-in seems to be, by its name. */
export const AUTH_COOKIE_CLASSES = [
  'session-id',
  'auth-token',
  'remember',
  'csrf',
  'google',
  'meta',
  'other-auth',
] as const;
export type AuthCookieClass = (typeof AUTH_COOKIE_CLASSES)[number];

export type CookiePersistence = 'off' | 'active' | 'insecure_store';
export type InsecureStoreReason = 'unencrypted_build' | 'linux_basic_text' | 'linux_unknown_backend';

export type SessionEventFacts = {
  readonly at: number;
  readonly kind: SessionEventKind;
  readonly cause?: LogoutCause | undefined;
  readonly cls?: AuthCookieClass | undefined;
  /** Tells cookies apart without their names. */
  readonly h?: string | undefined;
  readonly sessionCookie?: boolean | undefined;
  readonly n?: number | undefined;
  readonly reason?: string | undefined;
  /** The page that a service woke up with. */
  readonly url?: 'last' | 'home' | undefined;
  readonly clean?: boolean | undefined;
};

export type SessionCounterFacts = {
  readonly removed: { readonly [Cause in LogoutCause]?: number | undefined };
  readonly rotated: number;
  readonly persisted: number;
  readonly suspected: number;
  readonly sleepHeld: number;
  readonly since: number;
};

export type SessionKeepInfo = {
  readonly keepSignedIn: boolean;
  readonly cookiePersistence: CookiePersistence;
  /** Why no sign-in can be kept on this computer. */
  readonly insecureReason?: InsecureStoreReason;
  readonly pageVisibility: PageVisibilityMode;
  /** The service is locked, so its history is not shown. */
  readonly locked: boolean;
  readonly counters: SessionCounterFacts | null;
  /** Oldest first. */
  readonly events: readonly SessionEventFacts[];
};
