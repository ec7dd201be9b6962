// The receiver's proof that it has imported a package. The server cannot make it, and the sender keeps only its digest.
import { timingSafeEqual } from 'node:crypto';
import type { HpkeContext } from './hpke';
import { B64URL_KEY, fromBase64Url, sha256Hex } from './keys';

export const SHA256_HEX = /^[0-9a-f]{64}$/;
const IMPORT_PROOF_CONTEXT = Buffer.from('hv-transfer-v1:imported');
const IMPORT_PROOF_BYTES = 32;

export const importProof = (context: HpkeContext) => context.export(IMPORT_PROOF_CONTEXT, IMPORT_PROOF_BYTES);
export const importProofCommitment = (proof: Buffer) => sha256Hex(proof);

export function importProofMatches(commitment: string | null | undefined, proofText: string | null | undefined) {
  if (!commitment || !SHA256_HEX.test(commitment) || !proofText || !B64URL_KEY.test(proofText)) return false;
  return timingSafeEqual(Buffer.from(importProofCommitment(fromBase64Url(proofText))), Buffer.from(commitment));
}
