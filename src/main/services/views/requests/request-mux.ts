// Lets any number of features act on the requests of one storage session, which takes a single handler for each stage.
//
// Handlers run in the order in which they were added and answer at once. One that throws is skipped.
import type { Headers, RequestFacts, RequestFilter, Session } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { describeError } from '../../../base/logging/describe-error';
import type { Logger } from '../../../base/logging/log';

export type BeforeRequestHandler = (request: RequestFacts) => { cancel?: boolean; redirectURL?: string } | void;
/** An answer with `headers` replaces them all; the next handler sees them so. */
export type HeadersHandler<Facts = RequestFacts> = (
  request: Facts,
  headers: Headers,
) => { cancel?: boolean; headers?: Headers } | void;
export type ResponseFacts = RequestFacts & { status: number };

export type WebRequestMux = Readonly<{
  /** `filter`: names at least the requests of scripts for which the handler would do something. */
  onBeforeRequest(name: string, handler: BeforeRequestHandler, filter?: RequestFilter): () => void;
  onBeforeSendHeaders(name: string, handler: HeadersHandler): () => void;
  onHeadersReceived(name: string, handler: HeadersHandler<ResponseFacts>): () => void;
  /** Who acts at each stage, in order. */
  handlerNames(): Record<'beforeRequest' | 'beforeSendHeaders' | 'headersReceived', string[]>;
}>;

type Slot<Handler> = { name: string; run: Handler; filter?: RequestFilter };

const MAX_ERROR_CHARS = 300;

/** The handlers of one stage. The session's own handler is there only while one of them needs it. */
function createStage<Handler>(install: (isNeeded: boolean, filter?: RequestFilter) => void) {
  let slots: ReadonlyArray<Slot<Handler>> = [];
  /** What one of several handlers lets pass, another may want to see. */
  const commonFilter = () => (slots.length === 1 ? slots[0]?.filter : undefined);
  function change(next: ReadonlyArray<Slot<Handler>>) {
    const [wasNeeded, oldFilter] = [slots.length > 0, commonFilter()];
    slots = next;
    const isNeeded = slots.length > 0;
    if (wasNeeded !== isNeeded || oldFilter !== commonFilter()) install(isNeeded, commonFilter());
  }
  return {
    slots: () => slots,
    add(name: string, run: Handler, filter?: RequestFilter) {
      const slot = { name, run, filter };
      change([...slots, slot]);
      return () => {
        if (slots.includes(slot)) change(slots.filter((other) => other !== slot));
      };
    },
  };
}

type RequestStages = Pick<Session, 'beforeRequest' | 'beforeSendHeaders' | 'headersReceived'>;

export function createWebRequestMux(session: RequestStages, log: Logger, now: () => number): WebRequestMux {
  const quietLog = createQuietLog(log, now);

  const tryHandler = <T>(name: string, run: () => T) =>
    attempt(run, (error) => {
      quietLog.warn(name, 'handler webRequest melempar; dilewati', {
        name,
        err: describeError(error, MAX_ERROR_CHARS),
      });
      return undefined;
    });

  const beforeRequest = createStage<BeforeRequestHandler>((isNeeded, filter) =>
    session.beforeRequest(isNeeded ? decideRequest : null, filter),
  );
  const beforeSendHeaders = createStage<HeadersHandler>((isNeeded) =>
    session.beforeSendHeaders(
      isNeeded ? ({ headers, ...request }) => changeHeaders(beforeSendHeaders.slots(), request, headers) : null,
    ),
  );
  const headersReceived = createStage<HeadersHandler<ResponseFacts>>((isNeeded) =>
    session.headersReceived(
      isNeeded ? ({ headers, ...response }) => changeHeaders(headersReceived.slots(), response, headers) : null,
    ),
  );

  function decideRequest(request: RequestFacts) {
    for (const { name, run } of beforeRequest.slots()) {
      const answer = tryHandler(name, () => run(request));
      if (answer?.cancel === true) return { cancel: true };
      if (typeof answer?.redirectURL === 'string' && answer.redirectURL !== '') {
        return { redirectUrl: answer.redirectURL };
      }
    }
    return {};
  }

  function changeHeaders<Facts>(slots: ReadonlyArray<Slot<HeadersHandler<Facts>>>, facts: Facts, original: Headers) {
    let headers = original;
    for (const { name, run } of slots) {
      const answer = tryHandler(name, () => run(facts, headers));
      if (answer?.cancel === true) return { cancel: true };
      if (Array.isArray(answer?.headers)) headers = answer.headers;
    }
    return headers === original ? {} : { headers };
  }

  const names = (slots: ReadonlyArray<Slot<unknown>>) => slots.map(({ name }) => name);
  return Object.freeze({
    onBeforeRequest: beforeRequest.add,
    onBeforeSendHeaders: beforeSendHeaders.add,
    onHeadersReceived: headersReceived.add,
    handlerNames: () => ({
      beforeRequest: names(beforeRequest.slots()),
      beforeSendHeaders: names(beforeSendHeaders.slots()),
      headersReceived: names(headersReceived.slots()),
    }),
  });
}

/** The one mux of each session, made when it is first asked for. */
export function createRequestMuxes(log: Logger, now: () => number) {
  const muxes = new WeakMap<Session, WebRequestMux>();
  return (session: Session): WebRequestMux => {
    const known = muxes.get(session);
    if (known) return known;
    const made = createWebRequestMux(session, log, now);
    muxes.set(session, made);
    return made;
  };
}
