// How a release is signed: the other side of verify-release.ts, for the release script and for tests.
import { createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto';
import * as v from 'valibot';
import {
  channelsForVersion,
  isPrereleaseVersion,
  RELEASE_APP_ID,
  RELEASE_LIMITS,
  RELEASE_MANIFEST_SCHEMA,
  type ReleaseManifest,
  ReleaseManifestSchema,
} from '../../../../shared/online/release-manifest';
import { strictCanonicalJson } from './canonical-json';
import type { ReleaseFile } from './downloaded-file';
import { kidOf, type ReleaseKey } from './release-keys';

const DAY_MS = 86_400_000;

/** The private key as PEM, which belongs in a file of its own outside the project. */
export const newSigningKey = (): string =>
  generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();

/** Takes either half of the pair. */
export function publicKeyOf(key: string, role: ReleaseKey['role']): ReleaseKey {
  const { x = '' } = createPublicKey(key).export({ format: 'jwk' });
  const kid = kidOf(x);
  if (kid === null) throw new Error('The signing key is no Ed25519 key');
  return { kid, x, role };
}

export type ReleaseFacts = Pick<ReleaseManifest, 'version'> & {
  /** For Linux. */
  files: readonly ReleaseFile[];
  at: Date;
  changes?: Partial<ReleaseManifest>;
};

export function makeManifest({ version, files, at, changes }: ReleaseFacts): ReleaseManifest {
  const days = isPrereleaseVersion(version) ? RELEASE_LIMITS.betaMaxDays : RELEASE_LIMITS.stableMaxDays;
  return v.parse(ReleaseManifestSchema, {
    schema: RELEASE_MANIFEST_SCHEMA,
    app: RELEASE_APP_ID,
    version,
    channels: [...channelsForVersion(version)],
    released_at: at.toISOString(),
    expires_at: new Date(at.getTime() + days * DAY_MS).toISOString(),
    platforms: { linux: { files: [...files] } },
    revoke_kids: [],
    rollout_max_pct: 100,
    ...changes,
  });
}

/** The signatures are over the bytes, whatever they say. */
export const signManifest = (bytes: Buffer, signingKeys: readonly string[]) => ({
  hvManifest: bytes.toString('base64'),
  hvSig: signingKeys.map((key) => ({
    kid: publicKeyOf(key, 'active').kid,
    sig: sign(null, bytes, createPrivateKey(key)).toString('base64url'),
  })),
});

/** What the feed publishes. */
export function signRelease(manifest: ReleaseManifest, signingKeys: readonly string[]) {
  const files = (manifest.platforms.linux?.files ?? []).map(({ name, sha512, size }) => ({ url: name, sha512, size }));
  const bytes = Buffer.from(`${strictCanonicalJson(manifest)}\n`);
  return { version: manifest.version, files, ...signManifest(bytes, signingKeys) };
}
