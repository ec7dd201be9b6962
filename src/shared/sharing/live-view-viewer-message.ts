// What a remote viewer says to this PC, over the two data channels between them.
import * as v from 'valibot';
import { attempt } from '../base/attempt';
import { HUB_NAME_PATTERN } from '../base/identifiers';
import { listOf, matching, numberWithin, wholeNumber } from '../base/schema-rules';
import { utf8Bytes } from '../base/utf8-length';
import { LIVE_VIEW_LIMITS as LIMITS, type LiveViewRateCategory, LIVE_VIEW_V2 as V2 } from './live-view-limits';
import { LiveViewPinSchema, namesEachCodecOnce } from './live-view-values';
import {
  LIVE_VIEW_CODECS,
  LIVE_VIEW_FITS,
  LIVE_VIEW_QUALITY_MODES,
  LIVE_VIEW_V2_QUALITIES,
  LIVE_VIEW_V2_VERSION,
} from './live-view-vocabulary';

export const LIVE_VIEW_CHANNELS = ['input', 'move'] as const;
export type LiveViewChannel = (typeof LIVE_VIEW_CHANNELS)[number];

/**
 * The `const` type parameter keeps `t` as a literal type, which lets the variants below choose a
 * schema by it and lets callers narrow on it. `v.object` drops fields it does not know, so a newer
 * viewer may send more without being refused.
 */
const message = <const Kind extends string, Fields extends v.ObjectEntries>(t: Kind, fields: Fields) =>
  v.object({ t: v.literal(t), ...fields });
const characters = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
/**
 * A code point takes at most two UTF-16 units, so no text longer than `max * 2` units can fit; the
 * check then counts the code points themselves. With a `max` of 4096, 4097 letters pass the first
 * bound and fail the second.
 */
const codePoints = (min: number, max: number) =>
  v.pipe(
    characters(min, max * 2),
    v.check((text) => [...text].length <= max),
  );

/**
 * Positions are fractions of the view, from 0 to 1, with a little slack on both sides. A value
 * inside the slack, such as 1.002, is passed on as it came, so whoever turns it into pixels must
 * expect points just outside the view.
 */
const coordinate = numberWithin(-LIMITS.coordSlack, 1 + LIMITS.coordSlack);
const point = { x: coordinate, y: coordinate };
const wheelDelta = numberWithin(-LIMITS.wheelMaxDelta, LIMITS.wheelMaxDelta);
const viewportSide = wholeNumber(1, LIMITS.viewportMax);

/** Shift, control, alt, meta. */
const mods = v.strictObject({ s: v.boolean(), c: v.boolean(), a: v.boolean(), m: v.boolean() });
/**
 * All four flags are required, and as the object is strict, an extra key here refuses the whole
 * message instead of being dropped.
 */
export type LiveViewMods = v.InferOutput<typeof mods>;

/** Which codecs the viewer decodes in hardware. */
export const LiveViewDecodeHintsSchema = v.pipe(
  listOf(v.object({ codec: v.picklist(LIVE_VIEW_CODECS), hw: v.nullable(v.boolean()) }), 0, V2.decodeMax),
  v.check((hints) => namesEachCodecOnce(hints)),
);
export type LiveViewDecodeHint = v.InferOutput<typeof LiveViewDecodeHintsSchema>[number];

/**
 * `input_policy` can only be left out or be 'strict': a viewer may ask for tighter handling of its
 * input, but a looser value fails the whole message.
 */
export const LiveViewPrefsMessageSchema = message('prefs', {
  v: v.literal(LIVE_VIEW_V2_VERSION),
  quality: v.picklist(LIVE_VIEW_V2_QUALITIES),
  fit: v.picklist(LIVE_VIEW_FITS),
  zoom: numberWithin(V2.zoomMin, V2.zoomMax),
  max_fps: v.picklist([30, 60]),
  decode: LiveViewDecodeHintsSchema,
  lan_direct: v.boolean(),
  fast_start: v.boolean(),
  relay_cap_kbps: wholeNumber(V2.relayCapMinKbps, V2.relayCapMaxKbps),
  input_policy: v.optional(v.literal('strict')),
  stats_ms: v.picklist([V2.statsFastMs, V2.statsMs]),
});
export type LiveViewPrefsMessage = v.InferOutput<typeof LiveViewPrefsMessageSchema>;

/**
 * `t` selects one schema. The closing check compares two booleans, so `s` must be present exactly
 * when the command is 'paste': an empty paste passes because '' is not undefined, while a copy
 * with a text fails.
 */
export const LiveViewInputMessageSchema = v.pipe(
  v.variant('t', [
    message('pin', { pin: LiveViewPinSchema }),
    message('ping', { ts: numberWithin(0, Number.MAX_SAFE_INTEGER) }),
    message('m', {
      a: v.picklist(['down', 'up', 'ctx']),
      ...point,
      b: v.picklist(['left', 'right', 'middle']),
      c: wholeNumber(1, 3),
      mods,
    }),
    message('k', {
      a: v.picklist(['down', 'up']),
      key: characters(1, LIMITS.keyMaxChars),
      code: characters(0, LIMITS.keyMaxChars),
      mods,
    }),
    message('text', { s: codePoints(1, LIMITS.textMaxChars) }),
    message('cmd', {
      n: v.picklist(['selectAll', 'undo', 'redo', 'copy', 'cut', 'paste']),
      s: v.optional(codePoints(0, LIMITS.pasteMaxChars)),
    }),
    message('quality', { mode: v.picklist(LIVE_VIEW_QUALITY_MODES) }),
    message('visibility', { hidden: v.boolean() }),
    message('viewport', { w: viewportSide, h: viewportSide, dpr: numberWithin(LIMITS.dprMin, LIMITS.dprMax) }),
    message('switch', { account: matching(HUB_NAME_PATTERN) }),
    message('alive', {}),
    message('open_ack', { id: matching(/^[\w-]{1,64}$/) }),
    LiveViewPrefsMessageSchema,
  ]),
  v.check((sent) => sent.t !== 'cmd' || (sent.n === 'paste') === (sent.s !== undefined)),
);
export type LiveViewInputMessage = v.InferOutput<typeof LiveViewInputMessageSchema>;

/**
 * Shares the tag 'm' with the input schema but accepts only the action 'move', which the other one
 * leaves out. A message sent over the wrong channel is therefore refused, not reinterpreted.
 */
export const LiveViewMoveMessageSchema = v.variant('t', [
  message('m', { a: v.literal('move'), ...point, mods }),
  message('w', { ...point, dx: wheelDelta, dy: wheelDelta }),
]);
export type LiveViewMoveMessage = v.InferOutput<typeof LiveViewMoveMessageSchema>;
export type LiveViewViewerMessage = LiveViewInputMessage | LiveViewMoveMessage;

export type ParsedViewerMessage =
  | { ok: true; channel: 'input'; msg: LiveViewInputMessage }
  | { ok: true; channel: 'move'; msg: LiveViewMoveMessage }
  | { ok: false; reason: 'invalid' | 'too_large' | 'json' };

/**
 * UTF-8 never takes fewer bytes than the text has UTF-16 units, so the cheap length test already
 * rules out huge texts before their bytes are counted.
 */
export const fitsDataChannel = (text: string) =>
  text.length <= LIMITS.dataChannelMessageMaxBytes && utf8Bytes(text) <= LIMITS.dataChannelMessageMaxBytes;

/**
 * The order matters: size is checked before parsing, so `JSON.parse` never sees an oversized text.
 * Data that is not a string, such as a binary frame, is 'invalid' at once.
 */
export function parseViewerMessage(channel: string, data: unknown): ParsedViewerMessage {
  if (typeof data !== 'string') return { ok: false, reason: 'invalid' };
  if (!fitsDataChannel(data)) return { ok: false, reason: 'too_large' };
  const raw: unknown = attempt(
    () => JSON.parse(data),
    () => undefined,
  );
  // JSON has no undefined, so this value can only mean that parsing failed; a parsed null goes on
  // to the schema.
  if (raw === undefined) return { ok: false, reason: 'json' };
  if (channel === 'move') {
    const read = v.safeParse(LiveViewMoveMessageSchema, raw);
    return read.success ? { ok: true, channel, msg: read.output } : { ok: false, reason: 'invalid' };
  }
  // A channel name other than 'move' ends up here and is reported as 'input'.
  const read = v.safeParse(LiveViewInputMessageSchema, raw);
  return read.success ? { ok: true, channel: 'input', msg: read.output } : { ok: false, reason: 'invalid' };
}

/**
 * The action has to be looked at for 'm', since moves and button presses share that tag and count
 * towards different limits.
 */
export function liveViewRateCategory(sent: LiveViewViewerMessage): LiveViewRateCategory {
  if (sent.t === 'm') return sent.a === 'move' ? 'move' : 'mouseButton';
  if (sent.t === 'w') return 'wheel';
  if (sent.t === 'k') return 'key';
  // 'text' and 'cmd' are their own categories. What is left, from 'pin' to 'prefs', shares
  // 'control', and so would a newly added kind.
  return sent.t === 'text' || sent.t === 'cmd' ? sent.t : 'control';
}
