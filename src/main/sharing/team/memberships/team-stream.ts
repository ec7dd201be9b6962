// One live stream of one team: from the request to its single end.
import * as v from 'valibot';
import type { FetchResponse, Session } from '../../../../host/api';
import { errName } from '../../../../shared/base/error-name';
import { APP_VERSION_PATTERN } from '../../../../shared/base/identifiers';
import { matching } from '../../../../shared/base/schema-rules';
import { parseRetryAfter } from '../../../../shared/online/hub-contract';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { type SseEvent, SseParser } from './sse-parser';
import {
  ByeSchema,
  HelloSchema,
  NoticeSchema,
  readEvent,
  StateSchema,
  type TeamNoticeEvent,
  type TeamStreamState,
} from './stream-events';

export type TeamStreamOutcome =
  | { kind: 'network' | 'ended' }
  | { kind: 'http'; status: number; code: string | null; retry_after_s: number | null }
  | { kind: 'bye'; reason: string; retry_in_ms?: unknown };
/**
 * `hello` comes before any `state` or `notice`, and nothing follows `end`.
 */
export type TeamStreamEvents = {
  hello: () => void;
  state: (state: TeamStreamState) => void;
  notice: (event: TeamNoticeEvent) => void;
  /** Exactly once. `aborted`: by `close`. */
  end: (outcome: TeamStreamOutcome, how: { aborted: boolean; gotHello: boolean }) => void;
};
export type TeamStreamTiming = { helloTimeoutMs: number; idleTimeoutMs: number };
export type TeamStreamDeps = {
  fetch: Session['fetch'];
  apiUrl: string;
  appVersion: string;
  timing?: TeamStreamTiming;
  now: () => number;
  timers: Timers;
  log: Logger;
};
export type TeamStream = { close(): void };

export const TEAM_STREAM_TIMING: TeamStreamTiming = { helloTimeoutMs: 15_000, idleTimeoutMs: 45_000 };
const LIVE_PATH = '/v1/desktop/team/live';
const MAX_BAD_EVENTS = 3;
const ERROR_CHARS = 65_536;
const NETWORK = { kind: 'network' } as const;
const ENDED = { kind: 'ended' } as const;

const ErrorCode = v.object({ error: v.object({ code: matching(/^[a-z][a-z0-9_]{0,63}$/) }) });
/**
 * Looks at the kind alone, so a notice about something else is recognised whatever its other
 * fields are.
 */
const Kind = v.object({ kind: v.unknown() });

/**
 * Returns at once, before the request has an answer. All that happens later, failures included,
 * arrives through `events`.
 */
export function openTeamStream(deps: TeamStreamDeps, teamId: string, token: string, events: TeamStreamEvents) {
  const { fetch, apiUrl, appVersion, timing = TEAM_STREAM_TIMING, now, timers, log } = deps;
  const request = new AbortController();
  const helloTimer = createTimerSlot(timers);
  const idleTimer = createTimerSlot(timers);
  const parser = new SseParser();
  let isOver = false;
  let gotHello = false;
  let badInRow = 0;

  function end(outcome: TeamStreamOutcome, aborted = false) {
    if (isOver) return;
    // Set before the abort and the callback: the abort makes the pending read fail, which leads
    // back here through `lose`, and a listener may call `close` itself. Both must find the stream
    // over.
    isOver = true;
    helloTimer.cancel();
    idleTimer.cancel();
    request.abort();
    events.end(outcome, { aborted, gotHello });
  }
  function lose(cause: string) {
    if (!isOver) log.info('aliran tim diputus', { cause });
    end(NETWORK);
  }

  function take({ event, data }: SseEvent) {
    if (!gotHello) {
      // The first event has to be a sound hello. Anything else, even a valid state, ends the
      // stream as a network failure.
      if (event !== 'hello' || !readEvent(HelloSchema, data)) return lose('hello');
      gotHello = true;
      helloTimer.cancel();
      return events.hello();
    }
    // A bye that cannot be read still ends the stream, with the reason `unknown`.
    if (event === 'bye') return end({ kind: 'bye', ...(readEvent(ByeSchema, data) ?? { reason: 'unknown' }) });
    if (event === 'state') return takeIfSound(readEvent(StateSchema, data), events.state);
    if (event !== 'notice') return;
    const other = readEvent(Kind, data);
    // Neither adds to the bad events nor resets their count. Broken JSON gives null here and goes
    // on to be counted as bad.
    if (other && other.kind !== 'team') return; // news of something else
    takeIfSound(readEvent(NoticeSchema, data), (notice) => events.notice(notice.event));
  }
  function takeIfSound<Value>(value: Value | null, tell: (value: Value) => void) {
    // Only an unbroken row counts: two bad events, a sound one and two more bad ones keep the
    // stream, and a third in a row ends it.
    badInRow = value === null ? badInRow + 1 : 0;
    if (value !== null) tell(value);
    else if (badInRow >= MAX_BAD_EVENTS) lose('events');
  }

  async function refuse({ status, body, header }: FetchResponse) {
    // A body that fails while being read costs only the code; status and waiting time are still
    // reported. The hello timer keeps running meanwhile, so a body that stalls ends as a network
    // failure.
    const text = await readStart(body, ERROR_CHARS).catch(() => '');
    const checked = v.safeParse(v.pipe(v.string(), v.parseJson(), ErrorCode), text);
    const code = checked.success ? checked.output.error.code : null;
    const retryAfterMs = parseRetryAfter(header('retry-after'), now());
    // Whole seconds, rounded down: 7,900 ms gives 7.
    const retry_after_s = retryAfterMs === null ? null : Math.floor(retryAfterMs / 1_000);
    end({ kind: 'http', status, code, retry_after_s });
  }

  async function follow() {
    const response = await fetch(new URL(LIVE_PATH, apiUrl).href, {
      headers: {
        Accept: 'text/event-stream',
        Authorization: `Bearer ${token}`,
        'X-HV-Team': teamId,
        'Cache-Control': 'no-store',
        ...(APP_VERSION_PATTERN.test(appVersion) && { 'X-HV-App-Version': appVersion }),
      },
      credentials: 'omit',
      redirect: 'error', // the token is for this server only
      cache: 'no-store',
      signal: request.signal,
    });
    // The stream may have been closed while the answer was on its way.
    if (isOver) return;
    if (response.status !== 200) return refuse(response);
    const type = response.header('content-type') ?? '';
    if (!type.toLowerCase().startsWith('text/event-stream')) return lose('content-type');

    // Starts anew with each chunk, so comment lines from the server count as signs of life just as
    // events do.
    const watchSilence = () => idleTimer.set(timing.idleTimeoutMs, () => lose('idle'));
    const decoder = new TextDecoder();
    watchSilence();
    for await (const chunk of response.body) {
      if (isOver) return;
      watchSilence();
      // `stream: true` keeps a character whose bytes are split over two chunks until the rest
      // arrives.
      for (const event of parser.push(decoder.decode(chunk, { stream: true }))) {
        // One chunk can hold several events, and those after a bye or a close must not be told.
        if (!isOver) take(event);
      }
    }
    // A server that hangs up after the hello gives `ended`, which is retried sooner than the
    // failure reported without one.
    if (gotHello) end(ENDED);
    else lose('no-hello');
  }

  // Set before the request, so the time for connecting and for the headers counts too.
  helloTimer.set(timing.helloTimeoutMs, () => lose('hello-timeout'));
  // Catches a failed request and a `SseTooLarge` from the parser alike; both become a network
  // failure. After an abort `lose` does nothing.
  follow().catch((error) => lose(errName(error)));
  // Closing reports `ended` with `aborted` set, and a second call has no effect.
  return Object.freeze({ close: () => end(ENDED, true) });
}

async function readStart(body: AsyncIterable<Uint8Array>, maxChars: number) {
  const decoder = new TextDecoder();
  let text = '';
  for await (const chunk of body) {
    text += decoder.decode(chunk, { stream: true });
    // Leaving the loop also ends the iteration of the body, so the rest of a long answer is not
    // read. The last chunk may overshoot, hence the cut below.
    if (text.length >= maxChars) break;
  }
  return text.slice(0, maxChars);
}
