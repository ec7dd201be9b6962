// Asks the person at the computer what a service may show. The answer is one source, or null.
import * as v from 'valibot';
import { CoreError } from '../../../../shared/base/core-error';
import { createEndings } from '../../../../shared/base/endings';
import { SCREEN_SHARE_PICKER_ARG_SCHEMAS } from '../../../../shared/bridge/requests/calls';
import { SCREEN_SHARE_LIMITS } from '../../../../shared/sharing/call-contract';
import type {
  ScreenShareChoiceAnswer,
  ScreenSharePickerRequest,
  ScreenShareSourceList,
} from '../../../../shared/sharing/screen-share';
import type { Timers } from '../../../base/timing/timers';
import type { CaptureContext } from '../../../services/views/capture/capture-facts';
import type { CaptureSource } from '../capture-source';
import { type PickerSources, UNAVAILABLE } from './picker-sources';
import type { PickerWindow, PickerWindowDeps } from './picker-window';

export type ShareQuestionDeps = {
  context: CaptureContext;
  requestId: string;
  serviceName: string;
  sources: PickerSources;
  openWindow: (events: Pick<PickerWindowDeps, 'onReady' | 'onClosed'>) => PickerWindow;
  offersServices: () => boolean;
  isRemoteElsewhere: () => boolean;
  /** Why this service may not share any more; null: it may. */
  findProblem: () => string | null;
  /** For a request that has ended. */
  goneText: () => string;
  now: () => number;
  timers: Timers;
  onSettled: (source: CaptureSource | null, reason: string) => void;
};
export type ShareQuestion = ReturnType<typeof askWhatToShare>;

/** A busy computer needs far longer than the moment that it usually takes. */
const PICKER_READY_TIMEOUT_MS = 60_000;
const REQUEST_POLL_MS = 1_000;

type Requests = typeof SCREEN_SHARE_PICKER_ARG_SCHEMAS;
type Answers = {
  [Name in keyof Requests]: (...args: v.InferOutput<Requests[Name]>) => unknown;
};

/**
 * Opens the picker and waits for a choice, a refusal, or an event that makes the question
 * pointless. All of these pass through settle, so onSettled runs at most once. openWindow must
 * return before either of its events comes, because settle and tellPage use the window it returns.
 */
export function askWhatToShare(deps: ShareQuestionDeps) {
  const { context, requestId, sources, findProblem, timers } = deps;
  const { page, frame } = context;
  const endings = createEndings();
  let isRemoteElsewhere = deps.isRemoteElsewhere();
  /** Null until the person can choose. */
  let expiresAt: number | null = null;
  let isSettled = false;

  // isSettled is set first because closing the window or ending a capture may lead back here.
  // sources.end gets the chosen source so that it leaves that one running; with null it stops
  // whatever was chosen. onSettled comes last, when the timers, the window and an unused capture
  // are gone.
  function settle(source: CaptureSource | null, reason: string) {
    if (isSettled) return;
    isSettled = true;
    endings.endAll();
    sources.end(source);
    window.close();
    deps.onSettled(source, reason);
  }
  const cancel = (reason: string) => settle(null, reason);

  // The request is sent whole each time, not as a change to the last one. Before expiresAt is set,
  // the page has not finished loading and there is no deadline to tell.
  function tellPage() {
    if (expiresAt === null) return;
    const request: ScreenSharePickerRequest = {
      requestId,
      serviceName: deps.serviceName,
      frameHost: context.frameHost,
      tabs: deps.offersServices() ? ['screen', 'window', 'service'] : ['screen', 'window'],
      remoteSessionElsewhere: isRemoteElsewhere,
      expiresAt,
    };
    window.send(request);
  }

  // Runs at each poll and again just before a choice. A problem ends the question; otherwise the
  // page is told only when the remote flag has flipped, say from false to true, and not every
  // second.
  function check() {
    const problem = findProblem();
    if (problem) return cancel(problem);
    if (isRemoteElsewhere === deps.isRemoteElsewhere()) return;
    isRemoteElsewhere = !isRemoteElsewhere;
    tellPage();
  }

  const window = deps.openWindow({
    onReady() {
      // A second finished load sends the request again but keeps the first deadline, so loading
      // anew wins no more time.
      if (expiresAt === null) {
        expiresAt = deps.now() + SCREEN_SHARE_LIMITS.pickerTimeoutMs;
        endings.add(timers.after(SCREEN_SHARE_LIMITS.pickerTimeoutMs, () => cancel('timeout')));
      }
      tellPage();
    },
    onClosed: cancel,
  });

  const answers: Answers = {
    async 'screenShare:sources'(id, tab): Promise<ScreenShareSourceList> {
      if (id !== requestId || isSettled) throw new CoreError('not_found', deps.goneText());
      if (tab === 'service') return deps.offersServices() ? sources.listServices() : UNAVAILABLE;
      // One click opens the browser's chooser once: take uses it up, so a second call without a
      // new click gets UNAVAILABLE.
      if (!window.input.take()) return UNAVAILABLE;
      const list = await sources.choose(tab);
      if (!isSettled) window.focus(); // the chooser had it
      return list;
    },
    'screenShare:choose'(choice): ScreenShareChoiceAnswer {
      // Covers the gap of up to a second between two polls. If it cancels, isSettled is true and
      // the answer is not_found.
      check();
      if (choice.requestId !== requestId || isSettled) return { ok: false, reason: 'not_found' };
      // Unlike take, this leaves the click usable, so a choice refused for a wrong token can be
      // repeated with the same one.
      if (!window.input.isFresh()) return { ok: false, reason: 'no_local_input' };
      const source = sources.find(choice.token);
      if (!source) return { ok: false, reason: 'invalid_source' };
      settle(source, 'chosen');
      return { ok: true };
    },
    'screenShare:cancel': (id) => void (id === requestId && cancel('user')),
  };
  // Each call is parsed by the schema of its own name first; v.parse throws on a mismatch, and the
  // answer never runs.
  for (const name of Object.keys(answers) as Array<keyof Answers>) {
    const answer = answers[name] as (...args: readonly unknown[]) => unknown;
    window.handle(name, (args) => answer(...v.parse(SCREEN_SHARE_PICKER_ARG_SCHEMAS[name], args)));
  }

  endings.add(
    page.onCommitted(() => cancel('navigated')),
    page.onFrameNavigated((navigated) => navigated.frame === frame && cancel('navigated')),
    page.onProcessGone(() => cancel('requester_gone')),
    page.onDestroyed(() => cancel('requester_gone')),
    timers.after(PICKER_READY_TIMEOUT_MS, () => expiresAt === null && cancel('picker_not_ready')),
    timers.every(REQUEST_POLL_MS, check),
  );
  return Object.freeze({ check, cancel, instanceId: context.instanceId });
}
