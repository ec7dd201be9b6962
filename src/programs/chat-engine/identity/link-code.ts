// The code that a person carries from a new device to the first one. The relay sees only what is derived from it.
import { createHmac, randomInt, scryptSync, timingSafeEqual } from 'node:crypto';
import * as v from 'valibot';
import { DeviceLabel, HexId, HVCHAT_LINK_CODE_PATTERN, Ms } from '../../../shared/chat/chat-forms';
import { fromJson, type LinkNote, PublicKey } from '../../../shared/chat/relay-protocol';
import { CertificateSchema } from './certificates';

export type LinkSecrets = { lookupId: string; macKey: string };

/**
 * The property names are also the purposes that go into the MAC, so renaming one makes notes
 * unreadable between devices that differ in it.
 */
const NOTES = {
  offer: v.object({ deviceId: HexId, deviceKey: PublicKey, label: DeviceLabel, expiresAt: Ms }),
  answer: CertificateSchema,
};
type Purpose = keyof typeof NOTES;
type Note<P extends Purpose> = v.InferOutput<(typeof NOTES)[P]>;

const QR_PREFIX = 'hvchat-link:';

/**
 * The upper bound is exclusive, so a group runs from 0000 to 9999; 42 becomes "0042".
 */
export const newLinkCode = () => Array.from({ length: 5 }, () => String(randomInt(10_000)).padStart(4, '0')).join(' ');
export const qrOf = (code: string) => QR_PREFIX + code.replaceAll(' ', '-');

/**
 * A typed code wins over a scanned one. The hyphens turn back into spaces before the pattern is
 * tested, since the secrets depend on the exact text.
 */
export function codeIn({ code, qr = '' }: { code?: string; qr?: string }) {
  const found = code ?? (qr.startsWith(QR_PREFIX) ? qr.slice(QR_PREFIX.length).replaceAll('-', ' ') : '');
  return HVCHAT_LINK_CODE_PATTERN.test(found) ? found : null;
}

/**
 * Both devices derive the same secrets from the same code and account. The relay is told the first
 * 32 bytes as `lookupId`; the other 32 stay with the devices as the MAC key.
 */
export function secretsOf(code: string, accountId: string): LinkSecrets {
  const bytes = scryptSync(code, `hvchat link\n${accountId}`, 64);
  return { lookupId: bytes.toString('hex', 0, 32), macKey: bytes.toString('hex', 32) };
}

/**
 * With the purpose under the MAC, an offer cannot pass for an answer.
 */
const macOf = ({ macKey }: LinkSecrets, purpose: Purpose, body: string) =>
  createHmac('sha256', Buffer.from(macKey, 'hex')).update(`${purpose}\n${body}`).digest();

export function writeNote<P extends Purpose>(secrets: LinkSecrets, purpose: P, note: Note<P>): LinkNote {
  const body = JSON.stringify(note);
  return { body, mac: macOf(secrets, purpose, body).toString('hex') };
}

export function readNote<P extends Purpose>(secrets: LinkSecrets, purpose: P, { body, mac }: LinkNote) {
  // The MAC covers the body as it was sent, and is checked before anything is parsed.
  if (!timingSafeEqual(macOf(secrets, purpose, body), Buffer.from(mac, 'hex'))) return null;
  const note = v.safeParse(fromJson(NOTES[purpose]), body);
  return note.success ? (note.output as Note<P>) : null;
}
