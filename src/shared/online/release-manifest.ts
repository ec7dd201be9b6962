// The signed description of a release. Only what it describes may be installed.
import * as v from 'valibot';
import { UtcDateTimeSchema } from '../base/date-time';
import { crossRule, hasRepeats, matching, wholeNumber } from '../base/schema-rules';

export const RELEASE_MANIFEST_SCHEMA = 'hv-release-manifest/1';
/** A manifest signed for another application of the vendor is not ours. */
export const RELEASE_APP_ID = 'app.halvana.desktop';

const DAY_MS = 24 * 60 * 60_000;

export const RELEASE_LIMITS = {
  manifestMaxBytes: 16_384,
  manifestB64MaxChars: 22 * 1_024,
  sigEntriesMin: 1,
  sigEntriesMax: 2,
  filesPerPlatformMax: 8,
  revokeKidsMax: 8,
  revokedKidsStoredMax: 8,
  noteMaxChars: 200,
  fileSizeMax: 2 ** 31,
  /** How long after its release a version may still be installed. */
  stableMaxDays: 400,
  betaMaxDays: 30,
  /** This computer's clock may be wrong by so much. */
  expiryGraceMs: 3 * DAY_MS,
} as const;

// Ids, keys and signatures are base64url without padding, digests are base64 with it.
export const RELEASE_KID_PATTERN = /^[A-Za-z0-9_-]{11}$/;
export const RELEASE_KEY_X_PATTERN = /^[A-Za-z0-9_-]{43}$/;
export const RELEASE_SIG_PATTERN = /^[A-Za-z0-9_-]{86}$/;
export const RELEASE_SHA512_PATTERN = /^[A-Za-z0-9+/]{86}==$/;
export const RELEASE_FILE_NAME_PATTERN = /^[A-Za-z0-9][A-Za-z0-9._+-]{0,199}$/;
export const RELEASE_VERSION_PATTERN =
  /^(?:0|[1-9]\d{0,3})\.(?:0|[1-9]\d{0,3})\.(?:0|[1-9]\d{0,5})(?:-beta\.(?:0|[1-9]\d{0,4}))?$/;

export const RELEASE_INSTALLABLE_EXTENSIONS = ['.exe', '.AppImage', '.deb', '.rpm', '.dmg', '.zip'] as const;

export const RELEASE_PLATFORM_OF = { win32: 'win', linux: 'linux', darwin: 'mac' } as const;
export type ReleasePlatform = (typeof RELEASE_PLATFORM_OF)[keyof typeof RELEASE_PLATFORM_OF];

export const RELEASE_CHANNELS = ['beta', 'latest'] as const;
export type ReleaseChannel = (typeof RELEASE_CHANNELS)[number];

export const isPrereleaseVersion = (version: string) => version.includes('-');

/** Whoever tests betas gets the stable releases too. */
export const channelsForVersion = (version: string): readonly ReleaseChannel[] =>
  isPrereleaseVersion(version) ? ['beta'] : RELEASE_CHANNELS;

export const ReleaseFileSchema = v.strictObject({
  name: matching(RELEASE_FILE_NAME_PATTERN),
  sha512: matching(RELEASE_SHA512_PATTERN),
  size: wholeNumber(1, RELEASE_LIMITS.fileSizeMax),
});
export const PlatformEntrySchema = v.strictObject({
  files: v.pipe(v.array(ReleaseFileSchema), v.minLength(1), v.maxLength(RELEASE_LIMITS.filesPerPlatformMax)),
});

const kid = matching(RELEASE_KID_PATTERN);
const platform = v.optional(PlatformEntrySchema);

const manifestFields = v.strictObject({
  schema: v.literal(RELEASE_MANIFEST_SCHEMA),
  app: v.literal(RELEASE_APP_ID),
  version: matching(RELEASE_VERSION_PATTERN),
  channels: v.pipe(v.array(v.picklist(RELEASE_CHANNELS)), v.minLength(1), v.maxLength(2)),
  released_at: UtcDateTimeSchema,
  expires_at: UtcDateTimeSchema,
  note: v.optional(v.pipe(v.string(), v.maxLength(RELEASE_LIMITS.noteMaxChars))),
  platforms: v.pipe(
    v.strictObject({ win: platform, linux: platform, mac: platform }),
    v.check((platforms) => Object.values(platforms).some(Boolean), 'platforms kosong'),
  ),
  revoke_kids: v.pipe(v.array(kid), v.maxLength(RELEASE_LIMITS.revokeKidsMax)),
  /** Offered to so many of a hundred computers at most. */
  rollout_max_pct: wholeNumber(1, 100),
});
export type ReleaseManifest = v.InferOutput<typeof manifestFields>;

export const ReleaseManifestSchema = v.pipe(
  manifestFields,
  crossRule(({ version, channels, released_at, expires_at, platforms }, report) => {
    if ([...channels].sort().join() !== channelsForVersion(version).join()) {
      report(['channels'], 'kanal tidak sesuai versi');
    }

    const maxDays = isPrereleaseVersion(version) ? RELEASE_LIMITS.betaMaxDays : RELEASE_LIMITS.stableMaxDays;
    const validMs = Date.parse(expires_at) - Date.parse(released_at);
    if (validMs <= 0 || validMs > maxDays * DAY_MS) report(['expires_at'], 'kedaluwarsa di luar batas kanal');

    const names = new Set<string>();
    for (const [key, entry] of Object.entries(platforms)) {
      for (const [index, { name }] of (entry?.files ?? []).entries()) {
        const path = ['platforms', key, 'files', index, 'name'];
        if (names.has(name)) report(path, 'nama berkas ganda');
        if (!name.includes(version)) report(path, 'nama berkas tanpa versi');
        if (!RELEASE_INSTALLABLE_EXTENSIONS.some((extension) => name.endsWith(extension))) {
          report(path, 'bukan artefak terpasang');
        }
        names.add(name);
      }
    }
  }),
);

export const ReleaseSignatureEntrySchema = v.strictObject({ kid, sig: matching(RELEASE_SIG_PATTERN) });
export const ReleaseSignaturesSchema = v.pipe(
  v.array(ReleaseSignatureEntrySchema),
  v.minLength(RELEASE_LIMITS.sigEntriesMin),
  v.maxLength(RELEASE_LIMITS.sigEntriesMax),
  v.check((entries) => !hasRepeats(entries.map((entry) => entry.kid)), 'kid ganda'),
);

/** The manifest as the update feed carries it. */
export const ReleaseManifestB64Schema = v.pipe(
  v.string(),
  v.minLength(4),
  v.maxLength(RELEASE_LIMITS.manifestB64MaxChars),
  v.regex(/^[A-Za-z0-9+/]+={0,2}$/),
  v.check((text) => text.length % 4 === 0, 'panjang base64 tidak sah'),
);

/** Keys that a development build may be given. */
export const TestReleaseKeysSchema = v.pipe(
  v.array(v.strictObject({ kid, x: matching(RELEASE_KEY_X_PATTERN), role: v.picklist(['active', 'backup']) })),
  v.minLength(1),
  v.maxLength(4),
);

/** Why a release is refused. */
export const UPDATE_REJECT_REASONS = [
  'unsigned',
  'unknown_key',
  'revoked_key',
  'bad_signature',
  'bad_manifest',
  'mismatch',
  'channel',
  'expired',
  'platform',
  'version_jump',
  'cannot_start',
] as const;
export type UpdateRejectReason = (typeof UPDATE_REJECT_REASONS)[number];

/** A fresh download helps against these; after any other reason it could be the harm itself. */
export const UPDATE_REJECT_DOWNLOAD_REASONS: readonly UpdateRejectReason[] = ['expired', 'platform'];
export const rejectionOffersDownloads = (reason: UpdateRejectReason) => UPDATE_REJECT_DOWNLOAD_REASONS.includes(reason);
