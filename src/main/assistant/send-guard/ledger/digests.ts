// Keyed digests of chats and texts: the ledger can recognise them again, but nobody can read them in it.
import { createHmac, randomBytes } from 'node:crypto';
import { SEND_GUARD_LIMITS } from '../../../../shared/assistant/automation-policy';
import { codePointLength } from '../../../../shared/base/identifiers';
import { tryNormalizePhone } from '../../automation/phone';

const REF_MAX_UNITS = 512;
const ALIASES_MAX = 8;
// The stored digests were made without these, so the list is their own and must stay as it is.
const INVISIBLE = /[\u00AD\u061C\u180E\u200B-\u200F\u202A-\u202E\u2060-\u2064\u2066-\u2069\uFEFF]/g;
const USER_ID = /^(\d{6,20})@(?:c\.us|s\.whatsapp\.net)$/;
const GROUP_ID = /^\d{6,32}(?:-\d{6,20})?@g\.us$/;
const PHONE_LIKE = /^[\d+\s\-.()/]+$/;

const visible = (text: string) => text.normalize('NFKC').replace(INVISIBLE, '').trim().toLowerCase();

/** One form for all ways to write the same chat. */
export function canonicalChatRef(raw: string): string | null {
  const ref = visible(raw.slice(0, REF_MAX_UNITS));
  if (ref === '') return null;
  if (GROUP_ID.test(ref)) return ref;
  const digits = USER_ID.exec(ref)?.[1] ?? (PHONE_LIKE.test(ref) ? tryNormalizePhone(ref) : null);
  return digits ? `${digits}@c.us` : `n:${ref.replace(/\s/g, '')}`;
}

/** Null for a text so short that it may repeat. */
export function canonicalText(raw: string): string | null {
  const text = visible(raw).replace(/\s+/g, ' ');
  return codePointLength(text) >= SEND_GUARD_LIMITS.duplicateMinChars ? text : null;
}

export const newLedgerKey = () => randomBytes(SEND_GUARD_LIMITS.ledgerKeyBytes).toString('base64');

export const hmacDigest = (key: string, text: string) =>
  createHmac('sha256', Buffer.from(key, 'base64'))
    .update(text)
    .digest()
    .toString('base64url', 0, SEND_GUARD_LIMITS.digestBytes);

export function chatDigest(key: string, raw: string): string | null {
  const ref = canonicalChatRef(raw);
  return ref && hmacDigest(key, `chat:${ref}`);
}

export function textDigest(key: string, raw: string): string | null {
  const text = canonicalText(raw);
  return text && hmacDigest(key, `text:${text}`);
}

/** A chat goes by several names, such as its number and its title. The first digest is its main one. */
export const aliasDigests = (key: string, refs: readonly string[]): string[] => [
  ...new Set(refs.slice(0, ALIASES_MAX).flatMap((ref) => chatDigest(key, ref) ?? [])),
];
