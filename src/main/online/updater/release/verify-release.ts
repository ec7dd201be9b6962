// Decides whether a release may be installed. The feed's word alone counts for nothing: its signed manifest must come
// from one of our keys, and describe just what the feed offers.
import { verify } from 'node:crypto';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';
import {
  RELEASE_APP_ID,
  RELEASE_LIMITS,
  RELEASE_PLATFORM_OF,
  type ReleaseChannel,
  type ReleaseManifest,
  ReleaseManifestB64Schema,
  ReleaseManifestSchema,
  type ReleasePlatform,
  ReleaseSignaturesSchema,
  type UpdateRejectReason,
} from '../../../../shared/online/release-manifest';
import { strictCanonicalJson } from './canonical-json';
import type { ReleaseFile } from './downloaded-file';
import { buildReleaseKeyring, type ReleaseKey, type ReleaseKeyring } from './release-keys';
import { isReasonableVersionJump } from './version-jump';

/**
 * What this computer knows of itself, against which the feed and the manifest are held. None of it
 * comes from the feed.
 */
export type ReleaseContext = {
  readonly platform: string;
  readonly channel: ReleaseChannel;
  readonly currentVersion: string;
  /**
   * In milliseconds since the epoch, because it is compared with what `Date.parse` returns.
   */
  readonly now: number;
  readonly keys: readonly ReleaseKey[];
  /**
   * A kid listed here no longer counts as a signer, even if its signature would verify.
   */
  readonly revokedKids: readonly string[];
};
type Signer = { readonly kid: string; readonly role: ReleaseKey['role'] };
/** `revocations`: keys that are not to be believed from now on, also when this release is refused. */
export type ReleaseVerdict =
  | {
      readonly ok: true;
      readonly manifest: ReleaseManifest;
      /** What this computer installs. */
      readonly entry: ReleaseFile;
      readonly signer: Signer;
      readonly revocations: readonly string[];
    }
  | { readonly ok: false; readonly reason: UpdateRejectReason; readonly revocations: readonly string[] };
type Refusal = Extract<ReleaseVerdict, { ok: false }>;

/**
 * Written in lower case because `matchFeed` lowers a file's name before it compares the ending.
 */
const PREFERRED_ENDING: Record<ReleasePlatform, string> = { win: '.exe', linux: '.appimage', mac: '.zip' };

const refuse = (reason: UpdateRejectReason, revocations: readonly string[] = []): Refusal => ({
  ok: false,
  reason,
  revocations,
});

/** The manifest's bytes with their signatures; null when the feed carries none that could be examined. */
function readSigned(info: unknown) {
  if (!isRecord(info)) return null;
  const text = v.safeParse(ReleaseManifestB64Schema, info['hvManifest']);
  const signatures = v.safeParse(ReleaseSignaturesSchema, info['hvSig']);
  if (!text.success || !signatures.success) return null;
  const bytes = Buffer.from(text.output, 'base64');
  // Node's base64 decoder forgives stray characters and leftover bits, so several texts can stand
  // for the same bytes: both "QQ==" and "QR==" decode to the single byte 0x41. Encoding back gives
  // "QQ==", and only that spelling is accepted.
  const isOnlySpelling = bytes.toString('base64') === text.output;
  return isOnlySpelling && bytes.length <= RELEASE_LIMITS.manifestMaxBytes
    ? { info, bytes, signatures: signatures.output }
    : null;
}

/**
 * Narrows the signatures in three steps: key known, key not revoked, signature valid. The reason
 * returned names the first step that left nothing over. The caller tells a reason from a signer by
 * its being a string.
 */
function findSigner(
  { bytes, signatures }: NonNullable<ReturnType<typeof readSigned>>,
  ring: ReleaseKeyring,
  revokedKids: readonly string[],
): Signer | UpdateRejectReason {
  // A signature whose kid is not in the ring is dropped rather than refused, so one unknown
  // signature beside a good one does no harm. The original text stays next to the decoded bytes
  // for the spelling check below.
  const known = signatures.flatMap(({ kid, sig }) => {
    const key = ring.get(kid);
    return key ? [{ kid, sig: Buffer.from(sig, 'base64url'), text: sig, ...key }] : [];
  });
  if (known.length === 0) return 'unknown_key';
  const usable = known.filter(({ kid }) => !revokedKids.includes(kid));
  if (usable.length === 0) return 'revoked_key';
  // The signature is checked over the bytes as they arrived, before anything in them is parsed.
  // With null as the algorithm, Node takes the digest that goes with the key's type. The
  // comparison with `text` turns away other base64url spellings of the same signature.
  const valid = usable.filter(
    ({ sig, text, publicKey }) => sig.toString('base64url') === text && verify(null, bytes, publicKey, sig),
  );
  // A valid backup signature wins wherever it stands in the list, because `verifyRelease` takes
  // revocations only from a backup signer. Had an ordinary key that also signed been chosen, they
  // would be lost.
  const signer = valid.find(({ role }) => role === 'backup') ?? valid[0];
  return signer ? { kid: signer.kid, role: signer.role } : 'bad_signature';
}

/** One text for each manifest, so that no two readers can see different things in the same signed bytes. */
function readManifest(bytes: Buffer): { manifest: ReleaseManifest; app: unknown } | null {
  // `fatal` makes invalid UTF-8 throw instead of turning into replacement characters. `ignoreBOM`
  // keeps a leading byte order mark in the text, where `JSON.parse` then stumbles over it. Either
  // way the manifest is unreadable and the result is null.
  const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });
  const raw: unknown = attempt(
    () => JSON.parse(decoder.decode(bytes)),
    () => null,
  );
  if (!isRecord(raw) || typeof raw['app'] !== 'string') return null;
  // That it is another application's is told apart below.
  const parsed = v.safeParse(ReleaseManifestSchema, { ...raw, app: RELEASE_APP_ID });
  // The canonical text is made from `raw`, not from the schema's output, and must equal the signed
  // bytes including one final newline. A repeated key fails here: {"a":1,"a":2} parses to a single
  // `a`, so the text written back differs.
  const text = strictCanonicalJson(raw);
  if (!parsed.success || text === null || !bytes.equals(Buffer.from(`${text}\n`))) return null;
  return { manifest: parsed.output, app: raw['app'] };
}

/**
 * The feed may leave out its top-level `path` and `sha512`; undefined, null and an empty text all
 * count as left out.
 */
const isAbsent = (value: unknown) => value === undefined || value === null || value === '';

/** The entry to install; null when the feed offers anything that the manifest does not describe. */
function matchFeed(info: Record<string, unknown>, files: readonly ReleaseFile[], ending: string): ReleaseFile | null {
  const { files: offered, path, sha512 } = info;
  if (!Array.isArray(offered) || offered.length === 0) return null;
  // Each offered file is replaced by the manifest's own entry of that name, or by undefined where
  // they disagree. A single undefined refuses the whole offer, not just that file.
  const described = offered.map((file: unknown) => {
    if (!isRecord(file)) return undefined;
    const entry = files.find(({ name }) => name === file['url']);
    const hasSize = file['size'] !== undefined && file['size'] !== null;
    // The digest must be there and equal; the size is compared only if the feed gives one. For an
    // unknown name `entry` is undefined, so the result is undefined whichever branch is taken.
    return entry?.sha512 === file['sha512'] && (!hasSize || entry?.size === file['size']) ? entry : undefined;
  });
  if (described.includes(undefined)) return null;
  // `path` and `sha512` must fit one and the same file, so the name of one with the digest of
  // another is refused. A field left out restricts nothing.
  const isNamed = ({ name, sha512: digest }: ReleaseFile) =>
    (isAbsent(path) || name === path) && (isAbsent(sha512) || digest === sha512);
  if (!files.some(isNamed)) return null;
  // With a.zip and a.exe offered, Windows gets a.exe; where no ending fits, the first offered file
  // is taken. The result is the manifest's entry, never the feed's object.
  return described.find((entry) => entry?.name.toLowerCase().endsWith(ending)) ?? described[0] ?? null;
}

/** Never fails. `info` is the feed's record of the release. */
export function verifyRelease(info: unknown, context: ReleaseContext): ReleaseVerdict {
  // The order matters: the manifest is not parsed until a usable key is found to have signed its
  // bytes.
  const signed = readSigned(info);
  if (!signed) return refuse('unsigned');
  const signer = findSigner(signed, buildReleaseKeyring(context.keys), context.revokedKids);
  if (typeof signer === 'string') return refuse(signer);
  const read = readManifest(signed.bytes);
  if (!read) return refuse('bad_manifest');

  const { manifest, app } = read;
  // Only a backup key may revoke, and it cannot revoke itself. With signer b1 and the list a1, b1,
  // a1, what remains after removing duplicates is a1.
  const revoked = signer.role === 'backup' ? manifest.revoke_kids.filter((kid) => kid !== signer.kid) : [];
  const revocations = [...new Set(revoked)];
  // The signature holds from here on, so each refusal below passes the revocations along. The
  // earlier ones carry an empty list.
  if (app !== RELEASE_APP_ID || signed.info['version'] !== manifest.version) return refuse('mismatch', revocations);
  if (!manifest.channels.includes(context.channel)) return refuse('channel', revocations);
  // The grace period is added to the expiry, and a release is still accepted at the very last
  // millisecond of it.
  if (context.now > Date.parse(manifest.expires_at) + RELEASE_LIMITS.expiryGraceMs) {
    return refuse('expired', revocations);
  }
  // A Map finds only the table's own entries. Indexing the object directly would also find
  // inherited names such as "constructor".
  const platform = new Map(Object.entries(RELEASE_PLATFORM_OF)).get(context.platform);
  const files = platform && manifest.platforms[platform]?.files;
  if (!files) return refuse('platform', revocations);
  const entry = matchFeed(signed.info, files, PREFERRED_ENDING[platform]);
  if (!entry) return refuse('mismatch', revocations);
  if (!isReasonableVersionJump(context.currentVersion, manifest.version)) return refuse('version_jump', revocations);
  // The entry is copied, so that setting a field on it leaves the manifest unchanged.
  return { ok: true, manifest, entry: { ...entry }, signer, revocations };
}
