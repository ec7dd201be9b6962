// The public keys whose signatures this application believes.
import { createHash, createPublicKey, type KeyObject } from 'node:crypto';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { RELEASE_KEY_X_PATTERN, TestReleaseKeysSchema } from '../../../../shared/online/release-manifest';

/** `x` is the raw Ed25519 key in base64url. Only the backup key, which is kept apart, can revoke others. */
export type ReleaseKey = { readonly kid: string; readonly x: string; readonly role: 'active' | 'backup' };
export type ReleaseKeyring = ReadonlyMap<string, { role: ReleaseKey['role']; publicKey: KeyObject }>;
type Environment = Readonly<Record<string, string | undefined>>;

const KEY_BYTES = 32;

/** Null for a text that is no key, or not the one spelling of it. */
export function kidOf(x: string): string | null {
  const raw = Buffer.from(x, 'base64url');
  const isKey = RELEASE_KEY_X_PATTERN.test(x) && raw.length === KEY_BYTES && raw.toString('base64url') === x;
  return isKey ? createHash('sha256').update(raw).digest().subarray(0, 8).toString('base64url') : null;
}

/** A key that is not in order is left out. */
export function buildReleaseKeyring(keys: readonly ReleaseKey[]): ReleaseKeyring {
  const ring = new Map<string, { role: ReleaseKey['role']; publicKey: KeyObject }>();
  for (const { kid, x, role } of keys) {
    if ((role !== 'active' && role !== 'backup') || kidOf(x) !== kid || ring.has(kid)) continue;
    const load = () => createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x }, format: 'jwk' });
    const publicKey = attempt(load, () => null);
    if (publicKey) ring.set(kid, { role, publicKey });
  }
  return ring;
}

/** A development build under test may be given others, in `HV_TEST_RELEASE_KEYS`. */
export function releaseKeysFor(
  stamped: readonly ReleaseKey[],
  isPackaged: boolean,
  env: Environment,
  warn: (message: string) => void,
): readonly ReleaseKey[] {
  const text = env['HV_TEST_RELEASE_KEYS']?.trim();
  if (isPackaged || env['HV_E2E'] !== '1' || !text) return stamped;
  const refuse = (why: string) => {
    warn(`HV_TEST_RELEASE_KEYS ${why}; semua pembaruan akan ditolak`);
    return [];
  };
  let given: unknown;
  try {
    given = JSON.parse(text);
  } catch {
    return refuse('bukan JSON yang sah');
  }
  const parsed = v.safeParse(TestReleaseKeysSchema, given);
  if (!parsed.success) return refuse('tidak sesuai skema');
  const kept = parsed.output.filter(({ kid, x }) => kidOf(x) === kid);
  if (kept.length < parsed.output.length) {
    warn('HV_TEST_RELEASE_KEYS memuat kunci dengan kid tidak cocok; diabaikan');
  }
  warn(`kunci rilis UJI dipakai (${kept.map(({ role, kid }) => `${role}=${kid}`).join(', ') || 'kosong'})`);
  return kept;
}
