// "Approve first": a message of the assistant waits until the user sends or declines it.
import { randomUUID } from 'node:crypto';
import { SEND_GUARD_LIMITS } from '../../../shared/assistant/automation-policy';
import type { ApprovalDecision, ApprovalRequest } from '../../../shared/assistant/send-guard-status';
import { singleLine } from '../../../shared/base/clean-text';
import { clipCodePoints, shortenToCharacters } from '../../../shared/base/cut-text';
import { createEndings } from '../../../shared/base/endings';
import type { Timers } from '../../base/timing/timers';
import { normalizeMessageText } from '../automation/text-rules';

const RECIPIENT_MAX_UNITS = 256;
/** The number stands behind it, and must stay in sight. */
const CHAT_NAME_MAX_CHARS = 60;

export type ApprovalOutcome = ApprovalDecision | 'timeout';
export type MessageToApprove = {
  readonly commandId: string;
  readonly service: { readonly id: string; readonly name: string };
  readonly to: string;
  readonly text: string;
  /** When its command expires, by our clock; NaN when that is not known. */
  readonly commandEndsAt: number;
};

export type ApprovalsDeps = {
  chatNameOf: (serviceId: string, to: string) => string | null;
  showNotice: (request: ApprovalRequest) => void;
  /** Nothing is left to decide. */
  withdrawNotice: (requestId: string) => void;
  announceChange: () => void;
  timers: Timers;
  now: () => number;
};

/** The send itself needs time too, so the wait ends before the command does. */
function resolveWaitMs(commandEndsAt: number, now: number): number {
  const { approvalMaxMs, approvalMarginMs } = SEND_GUARD_LIMITS;
  return Number.isNaN(commandEndsAt) ? approvalMaxMs : Math.min(approvalMaxMs, commandEndsAt - approvalMarginMs - now);
}

export type Approvals = ReturnType<typeof createApprovals>;

export function createApprovals(deps: ApprovalsDeps) {
  const { chatNameOf, showNotice, withdrawNotice, announceChange, timers, now } = deps;
  type Waiting = { commandId: string; request: ApprovalRequest; finish: (outcome: ApprovalOutcome) => void };
  const waiting = new Map<string, Waiting>();
  const approved = new Set<string>();
  const waitingFor = (commandId: string) => [...waiting.values()].find((one) => one.commandId === commandId);

  async function ask(message: MessageToApprove, signal: AbortSignal) {
    const { commandId, service, to, text, commandEndsAt } = message;
    const waitMs = resolveWaitMs(commandEndsAt, now());
    if (waitMs <= 0) return 'timeout';
    signal.throwIfAborted();

    const chatName = chatNameOf(service.id, to);
    const request: ApprovalRequest = Object.freeze({
      requestId: randomUUID(),
      instanceId: service.id,
      instanceName: service.name,
      // What the user approves must not be able to turn itself around or hide a part.
      to: clipCodePoints(singleLine(to), RECIPIENT_MAX_UNITS),
      chatName: chatName && shortenToCharacters(singleLine(chatName), CHAT_NAME_MAX_CHARS),
      textPreview: shortenToCharacters(singleLine(text), SEND_GUARD_LIMITS.approvalPreviewMaxChars),
      text: normalizeMessageText(text) ?? '', // to the letter what will be sent
      isAbandoned: false,
      expiresAt: new Date(now() + waitMs).toISOString(),
      origin: 'ai',
    });

    const outcome = await new Promise<ApprovalOutcome>((resolve) => {
      const giveUp = () => finish('timeout');
      const endings = createEndings([timers.after(waitMs, giveUp), () => signal.removeEventListener('abort', giveUp)]);
      function finish(outcome: ApprovalOutcome) {
        endings.endAll();
        waiting.delete(request.requestId);
        if (outcome === 'send') {
          approved.add(commandId);
          timers.after(SEND_GUARD_LIMITS.approvalMaxMs, () => approved.delete(commandId)); // its command has ended by then
        }
        withdrawNotice(request.requestId);
        announceChange();
        resolve(outcome);
      }
      signal.addEventListener('abort', giveUp);
      waiting.set(request.requestId, { commandId, request, finish });
      announceChange();
      showNotice(request);
    });
    signal.throwIfAborted();
    return outcome;
  }

  return Object.freeze({
    ask,
    isWaiting: (commandId: string) => waitingFor(commandId) !== undefined,
    noteAbandoned(commandId: string) {
      const one = waitingFor(commandId);
      if (!one) return approved.has(commandId);
      one.request = Object.freeze({ ...one.request, isAbandoned: true });
      announceChange();
      return true;
    },
    /** A decision that comes too late changes nothing. */
    decide: (requestId: string, decision: ApprovalDecision) => waiting.get(requestId)?.finish(decision),
    pending: () =>
      [...waiting.values()].map(({ request }) => request).filter(({ expiresAt }) => Date.parse(expiresAt) > now()),
    timeOutAll() {
      for (const { finish } of [...waiting.values()]) finish('timeout');
    },
  });
}
