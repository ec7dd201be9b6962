// The frame that tells the hub about all calls of this computer.
import * as v from 'valibot';
import { DateTimeSchema } from '../base/date-time';
import { HUB_NAME_PATTERN } from '../base/identifiers';
import { crossRule, frameProblems, hasRepeats, matching, wholeNumber } from '../base/schema-rules';
import {
  CALL_DIRECTIONS,
  CALL_ENDED_REASONS,
  CALL_ID_PATTERN,
  CALL_KINDS,
  CALL_LIMITS,
  CALL_STATES,
  callerProblem,
} from './call-contract';

/**
 * ended_reason must be present even when it is null, whereas caller is left out when there is no
 * name: a caller of null fails.
 */
export const CallWireSchema = v.pipe(
  v.strictObject({
    id: matching(CALL_ID_PATTERN),
    /** The id of the service. */
    account: matching(HUB_NAME_PATTERN),
    /** Its type. */
    service: matching(HUB_NAME_PATTERN),
    state: v.picklist(CALL_STATES),
    kind: v.picklist(CALL_KINDS),
    direction: v.picklist(CALL_DIRECTIONS),
    since: DateTimeSchema,
    ended_reason: v.nullable(v.picklist(CALL_ENDED_REASONS)),
    caller: v.optional(
      v.pipe(
        v.string(),
        v.check((name) => callerProblem(name) === null, 'caller tidak sah'),
      ),
    ),
  }),
  crossRule(({ state, ended_reason }, report) => {
    // Two booleans that differ mean a broken pair: "ended" with null is reported, and so is
    // "ringing" with "missed".
    if ((state === 'ended') !== (ended_reason !== null)) report(['ended_reason'], 'ended_reason wajib ⇔ state ended');
  }),
);
export type CallWire = v.InferOutput<typeof CallWireSchema>;

export const CallFrameSchema = v.pipe(
  v.strictObject({
    v: v.literal(1),
    type: v.literal('call'),
    seq: wholeNumber(1, CALL_LIMITS.seqMax),
    at: DateTimeSchema,
    calls: v.pipe(v.array(CallWireSchema), v.maxLength(CALL_LIMITS.maxCalls)),
  }),
  crossRule(({ at, calls }, report) => {
    if (hasRepeats(calls.map(({ id }) => id))) report(['calls'], 'id ganda');
    // Parsing turns both times into UTC milliseconds, so different offsets compare correctly:
    // 10:05+07:00 minus 03:00Z is 300,000 ms.
    const atMs = Date.parse(at);
    for (const [index, { since }] of calls.entries()) {
      const lastsMs = atMs - Date.parse(since);
      // Both bounds are inclusive: a call that starts at the moment of sending passes, and so does
      // one that began exactly 86,400,000 ms before.
      if (lastsMs < 0) report(['calls', index, 'since'], 'since > at');
      else if (lastsMs > CALL_LIMITS.maxCallMs) report(['calls', index, 'since'], 'at − since > 24 jam');
    }
    for (const account of new Set(calls.map((call) => call.account))) {
      // Ended calls are left out, so an account may have several of them beside a live one. Only
      // "ringing" and "active" remain, and without a repeat that is at most one of each.
      const states = calls.filter((call) => call.account === account && call.state !== 'ended');
      if (hasRepeats(states.map(({ state }) => state))) {
        report(['calls'], `≤ 1 ringing + 1 active per akun (${account})`);
      }
    }
  }),
);
export type CallFrame = v.InferOutput<typeof CallFrameSchema>;

/**
 * Takes unknown input, so a frame can be checked before its shape is known.
 */
export const callFrameProblems = (frame: unknown) => frameProblems(CallFrameSchema, frame, CALL_LIMITS.maxFrameBytes);
