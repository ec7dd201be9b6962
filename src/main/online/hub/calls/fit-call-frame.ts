// Makes a snapshot of calls acceptable to the hub, giving up first what matters least.
import { CALL_LIMITS, CALL_STATES } from '../../../../shared/sharing/call-contract';
import { type CallFrame, type CallWire, callFrameProblems } from '../../../../shared/sharing/call-frame';

export const withoutCaller = ({ caller: _caller, ...call }: CallWire): CallWire => call;

/** The hub refuses a call that began in the future, or more than a day ago. */
export function withBelievableStart(call: CallWire, atMs: number): CallWire {
  const sinceMs = Date.parse(call.since);
  const fixedMs = sinceMs <= atMs ? Math.max(sinceMs, atMs - CALL_LIMITS.maxCallMs) : atMs;
  return fixedMs === sinceMs ? call : { ...call, since: new Date(fixedMs).toISOString() };
}

function* everShorter(all: readonly CallWire[]) {
  let calls = all.map((call) => (call.state === 'ended' ? withoutCaller(call) : call));
  yield calls;

  const ended = calls.filter(({ state }) => state === 'ended');
  for (const oldest of ended.sort((a, b) => Date.parse(a.since) - Date.parse(b.since))) {
    calls = calls.filter((call) => call !== oldest);
    yield calls;
  }

  calls = calls.map(withoutCaller);
  yield calls;

  const byUrgency = calls.toSorted((a, b) => CALL_STATES.indexOf(a.state) - CALL_STATES.indexOf(b.state));
  for (let count = byUrgency.length - 1; count >= 0; count--) yield byUrgency.slice(0, count);
}

/** The frame itself when it is valid; null when even an empty one would not be. */
export function fitFrame(frame: CallFrame): CallFrame | null {
  const isValid = (candidate: CallFrame) => callFrameProblems(candidate).length === 0;
  if (isValid(frame)) return frame;
  for (const calls of everShorter(frame.calls)) if (isValid({ ...frame, calls })) return { ...frame, calls };
  return null;
}
