// What an account's identity key signs: the numbered list of its devices, and for each device a certificate.
// The list says who counts now. The certificate is the device's credential in groups: with it all members judge a
// commit alike, also one who reads it weeks later, when the list has moved on.
import * as v from 'valibot';
import { AccountId, HexId, Seq } from '../../../shared/chat/chat-forms';
import {
  type DeviceList,
  DeviceListSchema,
  fromJson,
  listToSign,
  PublicKey,
  Signature,
  type SignedList,
} from '../../../shared/chat/relay-protocol';
import { isSigned, type KeyPair, sign } from './signatures';

export const CertificateSchema = v.object({
  accountId: AccountId,
  deviceId: HexId,
  deviceKey: PublicKey,
  identityKey: PublicKey,
  /** The version of the first list that names the device. */
  since: Seq,
  signature: Signature,
});
export type Certificate = v.InferOutput<typeof CertificateSchema>;
type Claim = Omit<Certificate, 'identityKey' | 'signature'>;

const toSign = ({ accountId, deviceId, deviceKey, since }: Claim) =>
  `hvchat device\n${accountId} ${deviceId} ${deviceKey} ${since}`;

export const certify = (identity: KeyPair, claim: Claim): Certificate => ({
  ...claim,
  identityKey: identity.publicKey,
  signature: sign(identity, toSign(claim)),
});

export const isCertified = (certificate: Certificate) =>
  isSigned(certificate.identityKey, toSign(certificate), certificate.signature);

export function signList(identity: KeyPair, list: DeviceList): SignedList {
  const body = JSON.stringify(list);
  return { identityKey: identity.publicKey, body, signature: sign(identity, listToSign(body)) };
}

/** Null unless the key that comes with it has signed it for this account. */
export function readList(accountId: string, { identityKey, body, signature }: SignedList): DeviceList | null {
  const list = v.safeParse(fromJson(DeviceListSchema), body);
  const isSound =
    list.success && list.output.accountId === accountId && isSigned(identityKey, listToSign(body), signature);
  return isSound ? list.output : null;
}

export const isListed = (
  list: DeviceList | null,
  { deviceId, deviceKey }: Pick<Certificate, 'deviceId' | 'deviceKey'>,
) => list?.devices.some(({ id, key }) => id === deviceId && key === deviceKey) ?? false;
