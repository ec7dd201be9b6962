// What the account service, the hub and this application call the same, and how an account is hinted at.

/** Why a sign-in was refused or revoked when the account is gone for good. The data on this computer stays. */
export const ACCOUNT_DELETED_REASON = 'account_deleted';

/** Pages of the portal that open already signed in. */
export const WEB_HANDOFF_TARGETS = ['home', 'devices', 'security', 'account', 'notifications', 'ai'] as const;
export type WebHandoffTarget = (typeof WEB_HANDOFF_TARGETS)[number];

/** The page for signing up is open to everybody, so it needs no hand-over of the sign-in. */
export type PortalTarget = WebHandoffTarget | 'signup';

export const PORTAL_PATHS: Readonly<Record<PortalTarget, string>> = {
  home: '/',
  devices: '/perangkat',
  security: '/akun/keamanan',
  account: '/akun',
  notifications: '/notifikasi',
  ai: '/ai',
  signup: '/daftar',
};

export const isWebHandoffTarget = (target: string): target is WebHandoffTarget =>
  WEB_HANDOFF_TARGETS.some((known) => known === target);

/** Hashed in front of an account's id to mark whose data this is; a new text would disown all existing data. */
export const OWNER_DIGEST_DOMAIN = 'hv-owner-v1';

const HIDDEN = '•••';

/** Shows which account is meant without showing its address: "b•••@example.org". */
export function maskEmailHint(email: unknown): string {
  if (typeof email !== 'string') return HIDDEN;
  const at = email.lastIndexOf('@');
  if (at <= 0 || at === email.length - 1) return HIDDEN;
  const [first] = email; // a whole character, also when it is an emoji
  return `${first}${HIDDEN}${email.slice(at).toLowerCase()}`;
}
