// What is known of a call in a chat service, and the limits of calls and of screen sharing. Page scripts read these
// limits too, so the schema library stays out of this file; the frame that tells the hub is in call-frame.ts.
import { clipChars } from '../base/clean-text';
import {
  codePointLength,
  countDecimalDigits,
  hasEdgeSpace,
  isPrintableText,
  toPrintableLine,
} from '../base/identifiers';

export const CALL_STATES = ['ringing', 'active', 'ended'] as const;
export type CallState = (typeof CALL_STATES)[number];
export const CALL_KINDS = ['voice', 'video', 'unknown'] as const;
export type CallKind = (typeof CALL_KINDS)[number];
export const CALL_DIRECTIONS = ['incoming', 'outgoing', 'unknown'] as const;
export type CallDirection = (typeof CALL_DIRECTIONS)[number];
export const CALL_ENDED_REASONS = ['missed', 'ended', 'declined', 'stopped_ringing', 'timeout', 'unknown'] as const;
export type CallEndedReason = (typeof CALL_ENDED_REASONS)[number];
export const CALL_ID_PATTERN = /^[A-Za-z0-9_-]{8,32}$/;

export const CALL_LIMITS = {
  /** A frame always holds all calls of this computer, ended ones included. */
  maxCalls: 8,
  /** The hub cuts the connection at a larger frame. */
  maxFrameBytes: 4_096,
  seqMax: 2_147_483_647,
  callerMaxChars: 64,
  /** A caller name with so many digits is taken for a telephone number and never sent. */
  phoneDigitsMin: 7,
  maxCallMs: 24 * 60 * 60_000,
  framesPerSecond: 4,
  resendMs: 30_000,
  endedKeepMs: 30_000,
  /** A call counts as active once its page has been connected and sending for so long... */
  pcActiveMs: 2_000,
  /** ...or has used the microphone for so long, and was heard within the window. */
  micActiveMs: 10_000,
  audibleWindowMs: 10_000,
  /** Silence after which a ringing call has "stopped_ringing". */
  ringLostMs: 3_000,
  ringTimeoutMs: 75_000,
  /** A connection that starts so soon after the ringing began means that this call was answered. */
  answerWindowMs: 90_000,
  activeLostMs: 3_000,
  /** Signals that flicker faster are held back. */
  debounceMs: 1_000,
} as const;

/** Digits of any script count, wherever they stand. */
export const callerLooksLikePhone = (name: string) => countDecimalDigits(name) >= CALL_LIMITS.phoneDigitsMin;

/** Why a caller's name may not leave this computer, if so. */
export function callerProblem(name: string): string | null {
  const length = codePointLength(name);
  if (length < 1 || length > CALL_LIMITS.callerMaxChars) return 'caller 1–64 karakter';
  if (!isPrintableText(name)) return 'caller bukan printable';
  if (hasEdgeSpace(name)) return 'caller berspasi tepi';
  return callerLooksLikePhone(name) ? 'caller mirip nomor telepon' : null;
}

/** A caller's name as it may be kept; null for what is none, such as a telephone number. */
export function normalizeCallerName(raw: unknown): string | null {
  if (typeof raw !== 'string') return null;
  const name = clipChars(toPrintableLine(raw), CALL_LIMITS.callerMaxChars).trim();
  return callerProblem(name) === null ? name : null;
}

export const SCREEN_SHARE_SOURCE_KINDS = ['screen', 'window', 'service'] as const;
export type ScreenShareSourceKind = (typeof SCREEN_SHARE_SOURCE_KINDS)[number];
export const SCREEN_SHARE_TOKEN_PATTERN = /^[A-Za-z0-9_-]{16,64}$/;
export const SCREEN_SHARE_ID_PATTERN = /^[A-Za-z0-9_-]{8,64}$/;

export const SCREEN_SHARE_LIMITS = {
  /** A wish to share counts as the user's own only so soon after real input to that page... */
  activationMs: 5_000,
  /** ...and a choice in the picker only so soon after real input to the picker. */
  pickerInputMs: 3_000,
  pickerTimeoutMs: 60_000,
  /** Of one service. */
  requestsPerMinute: 5,
  /** In layout pixels of the picker. */
  thumbnailWidth: 320,
  thumbnailHeight: 180,
  thumbnailMinIntervalMs: 1_500,
  thumbnailMaxBytes: 98_304,
  sourcesMax: 64,
  labelMaxChars: 256,
  maxShares: 8,
  svcMediaPerSecond: 10,
} as const;
