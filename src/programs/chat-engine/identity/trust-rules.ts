// What this device believes of an account, and what it makes of the relay's word and of a device that it meets.
import type { AccountRecord, DeviceList } from '../../../shared/chat/relay-protocol';
import { type Certificate, isListed, readList } from './certificates';

export type Contact = {
  /** The first identity key that was seen, or the last one that the user accepted. */
  key: string;
  list: DeviceList | null;
  /** Another key that the relay shows now. It waits for the user. */
  offered: { key: string; list: DeviceList } | null;
  formerKeys: string[];
  /** The key under which the relay shows a list that is forged or older than the known one. */
  rejectedKey: string | null;
  isVerified: boolean;
  isAvailable: boolean;
};

export type Standing =
  | 'listed'
  | 'revoked'
  /** Certified for a list that this device has not seen yet. */
  | 'unconfirmed'
  | 'new_key'
  | 'old_key'
  | 'stranger';

export const firstContact = (key: string): Contact => ({
  key,
  list: null,
  offered: null,
  formerKeys: [],
  rejectedKey: null,
  isVerified: false,
  isAvailable: true,
});

export function decideContact(known: Contact | null, { id, list: signed, isAvailable }: AccountRecord): Contact | null {
  if (!signed) return known && { ...known, isAvailable: false };
  const key = signed.identityKey;
  const list = readList(id, signed);
  if (!known) return list && { ...firstContact(key), list, isAvailable };

  const earlier = [known, known.offered].find((seen) => seen?.key === key)?.list;
  if (!list || list.version < (earlier?.version ?? 0) || known.formerKeys.includes(key)) {
    return { ...known, isAvailable, rejectedKey: key };
  }
  const contact = { ...known, isAvailable, rejectedKey: null };
  const newest = earlier?.version === list.version ? earlier : list;
  return key === known.key
    ? { ...contact, list: newest, offered: null }
    : { ...contact, offered: { key, list: newest } };
}

function standingIn(list: DeviceList | null, device: Certificate) {
  if (isListed(list, device)) return 'listed';
  return list && list.version >= device.since ? 'revoked' : 'unconfirmed';
}

export function decideStanding(device: Certificate, contact: Contact | null): Standing {
  if (device.identityKey === contact?.key) return standingIn(contact.list, device);
  if (device.identityKey === contact?.offered?.key) return 'new_key';
  return contact?.formerKeys.includes(device.identityKey) ? 'old_key' : 'stranger';
}

/** By the account's latest list, whether or not its key was accepted here: members must agree on this. */
export function isDropped(device: Certificate, contact: Contact | null) {
  const latest = contact?.offered ?? contact;
  return device.identityKey !== latest?.key || standingIn(latest.list, device) === 'revoked';
}
