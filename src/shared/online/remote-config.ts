// The vendor's remote configuration as it travels: topics with versions, the hub's hints that one has changed, and the
// document that holds the values. Versions are only ever compared.
import * as v from 'valibot';
import { DateTimeSchema } from '../base/date-time';
import type { Unsubscribe } from '../base/event';
import { APP_VERSION_PATTERN } from '../base/identifiers';
import { describeIssues } from '../base/schema-problems';
import { matching, wholeNumber } from '../base/schema-rules';

export const CONFIG_LIMITS = Object.freeze({
  versionMax: Number.MAX_SAFE_INTEGER,
  topicsMax: 32,
  frameMaxBytes: 4_096,
  waitMaxS: 25,
  accountsMax: 5,
  publicSchema: 1,
});
/**
 * A longer spread in a global frame is cut to this, not refused: 120,000 becomes 30,000.
 */
export const GLOBAL_SPREAD_MAX_MS = 30_000;

export const CONFIG_SCOPES = ['global', 'account', 'install'] as const;
export type ConfigScope = (typeof CONFIG_SCOPES)[number];

/**
 * Each name here also needs a schema in `PART_SCHEMAS` and a member in what `parsePublicConfig`
 * returns; the mapped types enforce both.
 */
export const GLOBAL_DOC_TOPICS = ['chat_beta', 'desktop_updates', 'features'] as const;
export type GlobalTopic = (typeof GLOBAL_DOC_TOPICS)[number];
export type ConfigTopic = GlobalTopic | 'chat_logins';
/**
 * Topics outside a scope's list are dropped, not refused. The account list is empty, so a
 * well-formed account frame is accepted with no topics left.
 */
export const DESKTOP_CONFIG_TOPICS: Readonly<Record<ConfigScope, readonly ConfigTopic[]>> = {
  global: GLOBAL_DOC_TOPICS,
  account: [],
  install: ['chat_logins'],
};

export type TopicVersions = Readonly<Partial<Record<ConfigTopic, number>>>;
export type ConfigMarkers = Readonly<Record<ConfigScope, TopicVersions>>;
export type HelloConfig = Omit<ConfigMarkers, 'install'>;

/** A `config_changed` frame. It never carries a value, and may be a lie. */
export type ConfigHint = { readonly scope: ConfigScope; readonly topics: TopicVersions; readonly spreadMs: number };
/** `live`: this link will bring such frames. */
export type ConfigHello = { readonly live: boolean; readonly config: HelloConfig | null };
/** What the inventory tells the hub as `app.config`. */
export type AppliedConfigSource = { applied(): TopicVersions; onAppliedChange(listener: () => void): Unsubscribe };

/**
 * A name that breaks this pattern fails the whole record, while one that fits but is unknown is
 * merely dropped later by `keepKnown`.
 */
const CONFIG_TOPIC_PATTERN = /^[a-z][a-z0-9_.]{0,31}$/;
/**
 * The array check comes first because an empty array would otherwise pass as an empty record. The
 * entry limit counts names before unknown ones are dropped.
 */
const ConfigTopicVersionsSchema = v.pipe(
  v.unknown(),
  v.check((raw) => !Array.isArray(raw)),
  v.record(matching(CONFIG_TOPIC_PATTERN), wholeNumber(1, CONFIG_LIMITS.versionMax)),
  v.maxEntries(CONFIG_LIMITS.topicsMax),
);

const keepKnown = (scope: ConfigScope, versions: Readonly<Record<string, number>>): TopicVersions =>
  Object.fromEntries(Object.entries(versions).filter(([name]) => DESKTOP_CONFIG_TOPICS[scope].some((t) => t === name)));
const versionsOf = (scope: ConfigScope) =>
  v.pipe(
    ConfigTopicVersionsSchema,
    v.transform((versions) => keepKnown(scope, versions)),
  );

/**
 * For callers that need no reason: the issues are discarded, unlike in `parseConfigChangedFrame`,
 * which reports them.
 */
function parseOrNull<Schema extends v.GenericSchema>(schema: Schema, raw: unknown): v.InferOutput<Schema> | null {
  const checked = v.safeParse(schema, raw);
  return checked.success ? checked.output : null;
}

/**
 * Both scopes must be there, if only as empty records; one bad version in either makes the whole
 * result null.
 */
const HelloConfigSchema = v.object({ global: versionsOf('global'), account: versionsOf('account') });
const ConfigVersionsSchema = v.object({ ...HelloConfigSchema.entries, install: versionsOf('install') });

export const parseHelloConfig = (raw: unknown): HelloConfig | null => parseOrNull(HelloConfigSchema, raw);
export const parseConfigMarkers = (raw: unknown): ConfigMarkers | null => parseOrNull(ConfigVersionsSchema, raw);

/**
 * `scope` is any string here so that an unknown one gets its own reason, and `spread_ms` is left
 * unchecked because it matters only for the global scope.
 */
const FrameSchema = v.object({
  v: v.literal(1),
  type: v.literal('config_changed'),
  scope: v.string(),
  topics: v.pipe(ConfigTopicVersionsSchema, v.minEntries(1)),
  spread_ms: v.optional(v.unknown()),
});

export type ConfigFrameResult =
  | (ConfigHint & { ok: true; ignored: number })
  | { ok: false; reason: 'too_large' | 'invalid' | 'unknown_scope'; detail: string };

/**
 * The order of checks decides the reason: size, shape, scope, then spread. A frame for the scope
 * `planet` without `spread_ms` is therefore `unknown_scope`, not `invalid`. `bytes` is the
 * caller's count, and exactly 4,096 still passes.
 */
export function parseConfigChangedFrame(frame: unknown, bytes: number): ConfigFrameResult {
  if (bytes > CONFIG_LIMITS.frameMaxBytes) return { ok: false, reason: 'too_large', detail: `${bytes} byte` };
  const checked = v.safeParse(FrameSchema, frame);
  if (!checked.success) return { ok: false, reason: 'invalid', detail: describeIssues(checked) };
  const scope = CONFIG_SCOPES.find((known) => known === checked.output.scope);
  if (!scope) return { ok: false, reason: 'unknown_scope', detail: 'scope tak dikenal' };

  // Outside the global scope the frame's own value is ignored and 0 is used, so a malformed one
  // does no harm there. A global frame without it fails the next check.
  const spreadMs = scope === 'global' ? checked.output.spread_ms : 0;
  if (!v.is(wholeNumber(0, Number.MAX_SAFE_INTEGER), spreadMs)) {
    return { ok: false, reason: 'invalid', detail: 'spread_ms: wajib bilangan bulat ≥ 0 untuk global' };
  }
  const topics = keepKnown(scope, checked.output.topics);
  // With `chat_beta` and `other` in a global frame this is 2 − 1 = 1; for an account it is 2 − 0 =
  // 2.
  const ignored = Object.keys(checked.output.topics).length - Object.keys(topics).length;
  return { ok: true, scope, topics, spreadMs: Math.min(spreadMs, GLOBAL_SPREAD_MAX_MS), ignored };
}

const AppVersion = matching(APP_VERSION_PATTERN);
const Latest = v.nullable(AppVersion);
const PART_SCHEMAS = {
  chat_beta: v.object({ accounts_max: wholeNumber(1, CONFIG_LIMITS.accountsMax), quota_open: v.boolean() }),
  desktop_updates: v.object({
    min_supported_version: AppVersion,
    latest: v.object({ win32: Latest, linux: Latest, darwin: Latest }),
  }),
  features: v.object({ live_view: v.boolean(), team: v.boolean(), calls: v.boolean(), calls_push: v.boolean() }),
};
/**
 * Loose, because the parts sit beside these members under their topic names: a plain object schema
 * would strip them, and every part would come out null.
 */
const PublicConfigTop = v.looseObject({
  schema: v.literal(CONFIG_LIMITS.publicSchema),
  generated_at: DateTimeSchema,
  versions: versionsOf('global'),
});

export type ConfigParts = { [Topic in GlobalTopic]: v.InferOutput<(typeof PART_SCHEMAS)[Topic]> };
/** A part that is missing or invalid is null; the others stand. */
export type PublicConfig = {
  readonly versions: TopicVersions;
  readonly parts: { readonly [Topic in GlobalTopic]: ConfigParts[Topic] | null };
};

/**
 * Fails in two steps: a bad top gives null for the whole document, a bad part only for itself.
 */
export function parsePublicConfig(raw: unknown): PublicConfig | null {
  const top = parseOrNull(PublicConfigTop, raw);
  if (!top) return null;
  // A part counts only if `versions` names its topic, even when its value is present and valid.
  const part = <Topic extends GlobalTopic>(topic: Topic) =>
    top.versions[topic] === undefined ? null : parseOrNull(PART_SCHEMAS[topic], top[topic]);
  // A topic keeps its version here even if its part was refused, so a version does not prove that
  // there is a value.
  return {
    versions: top.versions,
    parts: { chat_beta: part('chat_beta'), desktop_updates: part('desktop_updates'), features: part('features') },
  };
}
