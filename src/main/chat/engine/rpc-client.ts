// Talks to one engine process over its pipes. A malformed stream ends the client: nothing after it could be trusted.
import * as v from 'valibot';
import { errName } from '../../../shared/base/error-name';
import { isRecord } from '../../../shared/base/identifiers';
import { issuePaths } from '../../../shared/base/schema-problems';
import { HVCHAT_LIMITS } from '../../../shared/chat/chat-limits';
import type { HvChatTokenScope } from '../../../shared/chat/chat-records';
import {
  DETAIL_PATTERN,
  type EngineTokenReply,
  failureFromRpcError,
  HVCHAT_ERROR_CODES,
  type HvChatFailure,
  type HvChatResult,
  RPC_INVALID_PARAMS,
  RPC_METHOD_NOT_FOUND,
} from '../../../shared/chat/chat-result';
import {
  type EngineEventName,
  type EngineMethod,
  HVCHAT_ENGINE_EVENTS,
  HVCHAT_ENGINE_RESULTS,
  HvChatTokenGetSchema,
  rpcTimeoutFor,
} from '../../../shared/chat/engine-protocol';
import { createQuietLog } from '../../base/limits/quiet-log';
import type { Logger } from '../../base/logging/log';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import type { EngineCall, EngineEvent, EngineHandlers } from './contract';
import { type EngineMessage, parseEngineMessage, type StreamProblem } from './engine-message';
import { createLineSplitter } from './line-splitter';

export type EngineTransport = {
  /** Adds the line feed. Throws once the engine no longer listens. */
  write(line: string): void;
  /**
   * Gives back the function that ends the listening; close() calls it once.
   */
  onData(listener: (chunk: Buffer) => void): () => void;
};
export type RpcClientDeps = Pick<EngineHandlers, 'onEvent' | 'onTokenGet'> & {
  transport: EngineTransport;
  /** Once, after the client has closed itself. */
  onProtocolError: (problem: StreamProblem) => void;
  timers: Timers;
  log: Logger;
  maxLineBytes?: number;
};

/** Plainly so: never sent. With the detail it was sent, and may have been carried out. */
const UNAVAILABLE: HvChatFailure = { ok: false, error: 'unavailable' };
const INTERRUPTED: HvChatFailure = { ok: false, error: 'unavailable', detail: 'interrupted' };

/**
 * `settle` takes a result of `never`, so one map can hold calls with different result types.
 * Whoever removes an entry before its time is up must also call `endTimer`.
 */
type WaitingCall = { method: EngineMethod; endTimer: CancelTimer; settle: (result: HvChatResult<never>) => void };

/**
 * Bytes go through the line splitter into `unread`, and take() hands each parsed line to the
 * event, request or answer branch. Calls go the other way: each gets an id, waits in `waiting` and
 * is settled by its answer, its timer, a failed write or close().
 */
export function createRpcClient(deps: RpcClientDeps) {
  const { transport, onEvent, onTokenGet, onProtocolError, timers, log } = deps;
  const quiet = createQuietLog(log, timers.monotonicMs);
  const waiting = new Map<number, WaitingCall>();
  /** Lines that came together with an answer, whose caller must have it before the news behind it. */
  const unread: Buffer[] = [];
  // True from the settling of an answer until the next setImmediate. The promise callbacks of the
  // caller run in between, and readOn() leaves later lines in `unread` for that time.
  let isAnswering = false;
  // Ids count up from 1 and are not reused, so takeAnswer() can tell a late answer from one to a
  // call that was not made.
  let lastId = 0;
  let isOpen = true;

  const lines = createLineSplitter({
    maxBytes: deps.maxLineBytes ?? HVCHAT_LIMITS.lineMaxBytes,
    onLine(line) {
      unread.push(line);
      readOn();
    },
    // Complete lines ahead of the oversized one are still taken, even during the pause after an
    // answer. One of them may itself close the client, and then the problem is not reported a
    // second time.
    onOversize() {
      readRest();
      if (isOpen) fail('oversize');
    },
  });
  const stopListening = transport.onData(lines.push);

  function readOn() {
    // The conditions are read again for each line, because take() may close the client or start
    // the pause after an answer.
    while (isOpen && !isAnswering && unread.length > 0) take(parseEngineMessage(unread.shift()!));
  }
  /** Nothing comes any more, but what was said last still counts. */
  function readRest() {
    // splice(0) empties the queue first, so a close() called from an event handler does not read
    // the same lines again.
    for (const line of unread.splice(0)) if (isOpen) take(parseEngineMessage(line));
  }

  // `isOpen` falls first, which makes a second close() harmless. The waiting calls are copied and
  // the map cleared before any of them is settled.
  function close() {
    if (!isOpen) return;
    isOpen = false;
    lines.stop();
    stopListening();
    const calls = [...waiting.values()];
    waiting.clear();
    for (const { endTimer, settle } of calls) {
      endTimer();
      settle(INTERRUPTED);
    }
  }

  function fail(problem: StreamProblem) {
    // Closing comes first: when the owner hears of the problem, the waiting calls are settled and
    // new ones are refused.
    close();
    onProtocolError(problem);
  }

  function take(message: EngineMessage) {
    if (message.kind === 'problem') fail(message.problem);
    else if (message.kind === 'event') takeEvent(message.name, message.params);
    else if (message.kind === 'request') takeRequest(message.id, message.method, message.params);
    else takeAnswer(message);
  }

  function takeAnswer(answer: Extract<EngineMessage, { kind: 'result' | 'error' }>) {
    // Without an id the error belongs to no known call. It is logged and the stream goes on; a
    // call it was meant for runs into its timeout.
    if (answer.kind === 'error' && answer.id === null) {
      quiet.warn('null_id', 'engine HV Chat menjawab galat tanpa id', { rpcCode: answer.rpcCode });
      return;
    }
    const id = answer.id!;
    const call = waiting.get(id);
    if (!call) {
      // With `lastId` 5 and call 3 timed out, an answer to 3 is merely late. An answer to 6
      // belongs to no call made so far, and ends the client.
      if (id >= 1 && id <= lastId) log.debug('jawaban engine terlambat diabaikan');
      else fail('unknown_id');
      return;
    }
    waiting.delete(id);
    call.endTimer();
    call.settle(answer.kind === 'result' ? readResult(call.method, answer.result) : readError(call.method, answer));
    // settle() only resolves a promise, whose callbacks run before the setImmediate below, so
    // raising the flag after it is early enough.
    isAnswering = true;
    setImmediate(() => {
      isAnswering = false;
      readOn();
    });
  }

  function readResult(method: EngineMethod, result: unknown): HvChatResult<never> {
    // A result of the wrong shape fails this call alone; the stream itself was well formed. The
    // caller gets the schema's output, not the raw value.
    const checked = v.safeParse<v.GenericSchema>(HVCHAT_ENGINE_RESULTS[method], result);
    if (checked.success) return { ok: true, value: checked.output as never };
    const issues = issuePaths(checked);
    quiet.warn(`result:${method}`, 'hasil engine HV Chat tidak cocok skema', { method, issues });
    return { ok: false, error: 'internal' };
  }

  function readError(method: EngineMethod, { rpcCode, data }: { rpcCode: number; data: unknown }): HvChatFailure {
    const failure = failureFromRpcError(rpcCode, data);
    if (failure.error === 'internal') {
      const given = isRecord(data) ? data['class'] : undefined;
      // The engine's class word is logged only if it fits the pattern. Otherwise `named` is false,
      // and spreading false adds nothing.
      const named = typeof given === 'string' && DETAIL_PATTERN.test(given) && { class: given };
      quiet.warn(`rpc:${method}`, 'engine HV Chat menjawab galat di luar kelas', { method, rpcCode, ...named });
    }
    return failure;
  }

  function takeEvent(name: string, params: unknown) {
    // hasOwn keeps out inherited names such as "constructor", which a plain lookup would find.
    if (!Object.hasOwn(HVCHAT_ENGINE_EVENTS, name)) {
      // The name becomes part of a log key. Names that are too long or oddly formed share the key
      // "lain".
      const event = /^[A-Za-z][\w.]{0,39}$/.test(name) ? name : 'lain';
      quiet.warn(`unknown_event:${event}`, 'event engine HV Chat tidak dikenal dibuang', { event });
      return;
    }
    const checked = v.safeParse<v.GenericSchema>(HVCHAT_ENGINE_EVENTS[name as EngineEventName], params);
    if (!checked.success) {
      const details = { event: name, issues: issuePaths(checked) };
      quiet.warn(`bad_event:${name}`, 'event engine HV Chat tidak cocok skema dibuang', details);
      return;
    }
    try {
      onEvent({ name, params: checked.output } as EngineEvent);
    } catch (error) {
      log.warn('penangan event HV Chat melempar error', { event: name, err: errName(error) });
    }
  }

  function takeRequest(id: string | number, method: string, params: unknown) {
    if (method !== 'token.get') {
      reply(id, { error: { code: RPC_METHOD_NOT_FOUND, message: 'method_not_found' } });
      return;
    }
    const checked = v.safeParse(HvChatTokenGetSchema, params);
    // Put off with setImmediate, so the token handler does not run in the middle of reading lines.
    if (checked.success) setImmediate(() => void answerToken(id, checked.output.scope));
    else reply(id, { error: { code: RPC_INVALID_PARAMS, message: 'invalid_params' } });
  }

  async function answerToken(id: string | number, scope: HvChatTokenScope) {
    let answer: EngineTokenReply;
    try {
      answer = await onTokenGet(scope);
    } catch {
      answer = { ok: false, code: HVCHAT_ERROR_CODES.not_connected, message: 'not_connected' };
    }
    // `ok` only chooses the branch and is not sent. The other fields become the result or the
    // error as they are.
    const { ok, ...rest } = answer;
    reply(id, ok ? { result: rest } : { error: rest });
  }

  function reply(id: string | number, outcome: object) {
    // A token can take long to fetch, and the client may have closed meanwhile.
    if (!isOpen) return;
    try {
      transport.write(JSON.stringify({ jsonrpc: '2.0', id, ...outcome }));
    } catch {
      // Its exit is under way.
    }
  }

  const call: EngineCall = (method, params, { timeoutMs = rpcTimeoutFor(method) } = {}) =>
    new Promise((settle) => {
      if (!isOpen) return settle(UNAVAILABLE);
      const id = ++lastId;
      const endTimer = timers.after(timeoutMs, () => {
        // delete() is false when the call has already been settled. Otherwise the id is gone from
        // the map, and a later answer to it counts as late.
        if (!waiting.delete(id)) return;
        quiet.warn(`timeout:${method}`, 'panggilan engine HV Chat melewati batas waktu', { method });
        settle({ ok: false, error: 'busy', detail: 'timeout' });
      });
      // Registered before the write, so that an answer finds its call however soon it comes.
      waiting.set(id, { method, endTimer, settle });
      try {
        transport.write(JSON.stringify({ jsonrpc: '2.0', id, method, params }));
      } catch {
        waiting.delete(id);
        endTimer();
        settle(UNAVAILABLE);
      }
    });

  return Object.freeze({
    call,
    close() {
      // Calls whose answers are already here get their real result; the others are settled as
      // interrupted.
      readRest();
      close();
    },
    pendingCount: () => waiting.size,
  });
}
