// What two computers agree on when a service moves from one to the other with its signed-in session, and how a
// failure of it reaches the page.
const MIB = 1_024 * 1_024;

export const TRANSFER_CHUNK_PLAIN_BYTES = 8 * MIB;
/** A sealed chunk also carries its authentication tag. */
export const TRANSFER_CHUNK_BYTES = TRANSFER_CHUNK_PLAIN_BYTES + 16;
export const TRANSFER_MAX_CHUNKS = 256;
export const MAX_TRANSFER_SERVICES = 20;
export const TRANSFER_MAX_AGE_MS = 48 * 60 * 60 * 1_000;
/** Of the decoded image; a larger icon stays at home. */
export const TRANSFER_MAX_ICON_BYTES = 16 * 1_024;

// Both texts go into the cryptography: another text makes packages and fingerprints of other versions worthless.
export const TRANSFER_HPKE_INFO_LABEL = 'halvana-transfer-v1';
export const DEVICE_KEY_FINGERPRINT_LABEL = 'hv-device-key-v1';

/** Crockford's base32, which has no I, L, O and U: people read this aloud to compare two screens. */
export const DEVICE_KEY_FINGERPRINT_PATTERN = /^[0-9A-HJKMNP-TV-Z]{4}(?:-[0-9A-HJKMNP-TV-Z]{4}){3}$/;

/** What a package holds of a service's record. */
export const TRANSFER_SERVICE_FIELDS = [
  'type',
  'name',
  'url',
  'enabled',
  'muted',
  'showBadge',
  'zoom',
  'customUnreadRegex',
  'adblock',
  'appearance',
  'badgeStyle',
  'notificationPreview',
  'iconDataUrl',
] as const;
/** A script or style of the user's own never travels: on the other computer it would run unseen. */
export const TRANSFER_APPEARANCE_FIELDS = ['forceDark', 'userAgent', 'acceptLanguage'] as const;

/** The service allows one signed-in computer, or may ask the user to prove the sign-in again. */
export type TransferWarning = 'whatsapp_single_session' | 'reverification';
const WARNINGS: ReadonlyMap<string, TransferWarning> = new Map([
  ['whatsapp', 'whatsapp_single_session'],
  ['whatsapp-business', 'whatsapp_single_session'],
  ['instagram', 'reverification'],
  ['instagram-web', 'reverification'],
  ['facebook', 'reverification'],
  ['messenger', 'reverification'],
  ['threads', 'reverification'],
]);

export function warningsForServiceType(type: string): TransferWarning[] {
  const warning = WARNINGS.get(type);
  return warning ? [warning] : [];
}

export const TRANSFER_ERROR_CODES = [
  'signed_out',
  'secure_storage',
  'offline',
  'peer_not_found',
  'peer_key_missing',
  'peer_key_changed',
  'transfer_too_large',
  'quota_exceeded',
  'transfer_storage_full',
  'transfer_expired',
  'decrypt_failed',
  'import_failed',
  'incompatible',
  'disk_full',
  'canceled',
  'not_implemented',
  'unknown',
] as const;
export type TransferErrorCode = (typeof TRANSFER_ERROR_CODES)[number];
export type TransferError = { code: TransferErrorCode; message: string };

// Of a failed request only the message reaches the page, so here the message carries the code.
export const TRANSFER_ERROR_PREFIX = 'TRANSFER_ERROR ';
const MAX_ERROR_MESSAGE_CHARS = 500;

export const encodeTransferError = ({ code, message }: TransferError) =>
  TRANSFER_ERROR_PREFIX + JSON.stringify({ code, message });

const isErrorCode = (code: unknown): code is TransferErrorCode => TRANSFER_ERROR_CODES.some((known) => known === code);

/** Takes an error or its text. The bridge may have put words of its own in front. */
export function parseTransferError(failure: unknown): TransferError | null {
  const text = failure instanceof Error ? failure.message : failure;
  if (typeof text !== 'string') return null;
  const start = text.indexOf(TRANSFER_ERROR_PREFIX);
  if (start < 0) return null;
  try {
    const { code, message } = JSON.parse(text.slice(start + TRANSFER_ERROR_PREFIX.length)) ?? {};
    if (!isErrorCode(code) || typeof message !== 'string') return null;
    return { code, message: message.slice(0, MAX_ERROR_MESSAGE_CHARS) };
  } catch {
    return null;
  }
}
