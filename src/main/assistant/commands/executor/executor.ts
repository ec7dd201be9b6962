// The only place where a remote command touches the page of a service. It answers every failure, and never throws.
import { attempt } from '../../../../shared/base/attempt';
import { LIMITS } from '../../../../shared/base/identifiers';
import { AutomationError, abortReason, errorName } from '../../automation/errors';
import { createAutomationFrame } from './automation-frame';
import { createCommandSteps } from './command-steps';
import { createConversationRead } from './conversation-read';
import { createDraftReturn } from './draft-return';
import type { ExecOutcome, ExecRequest } from './exec-request';
import type { CommandRun, ExecutorDeps } from './executor-deps';
import { resolveFailure } from './failure-rules';
import { createMessageSend } from './message-send';
import { createUnreadList } from './unread-list';

/** These codes would let the caller fear that the message has left. */
const isUnsent = (outcome: ExecOutcome, { request, isMaybeSent }: CommandRun) =>
  !outcome.ok && request.type === 'message.send' && !isMaybeSent && ['failed', 'timeout'].includes(outcome.code);

export function createCommandExecutor(deps: ExecutorDeps) {
  const { lang, now, timers, log } = deps;
  const steps = createCommandSteps(deps);
  const frame = createAutomationFrame(deps);

  const unreadList = createUnreadList(deps, steps, frame);
  const conversationRead = createConversationRead(deps, steps, frame);
  const messageSend = createMessageSend(deps, steps, frame);

  async function carryOut(run: CommandRun): Promise<unknown> {
    const { request, signal } = run;
    const isSend = request.type === 'message.send';
    if (signal.aborted || run.deadline <= now()) {
      if (isSend) attempt(request.sendGuard.release, (err) => log.error('tiket pagar kirim gagal dilepas', { err }));
      throw signal.aborted ? abortReason(signal) : new AutomationError('expired', 'expired');
    }
    if (isSend) return messageSend(run, request);
    return request.type === 'unread.list' ? unreadList(run) : conversationRead(run);
  }

  /** An assistant hears it in English. The dashboard shows it to a person. */
  function failureOf(error: unknown, signal: AbortSignal, { origin }: ExecRequest): ExecOutcome {
    const known = resolveFailure(error, signal);
    if (!known) log.error('kesalahan tak terduga saat eksekusi', { error: errorName(error) });
    const { code, textIn, retryAt } = known ?? new AutomationError('failed', 'internal');
    return { ok: false, code, message: textIn(origin === 'web' ? lang() : 'en'), retryAt };
  }

  async function execute(request: ExecRequest, outer: AbortSignal): Promise<ExecOutcome> {
    const startedAt = now();
    const deadline = Math.min(request.deadline, startedAt + LIMITS.commandTimeoutMs);
    const timeLimit = new AbortController();
    const cancelTimer = timers.after(deadline - startedAt, () =>
      timeLimit.abort(new AutomationError('timeout', 'commandTooLong')),
    );
    const signal = AbortSignal.any([outer, timeLimit.signal]);
    const run: CommandRun = { request, signal, deadline, isMaybeSent: false, diag: null, automated: null };

    const outcome = await carryOut(run).then(
      (result): ExecOutcome => ({ ok: true, result }),
      (error) => failureOf(error, signal, request),
    );
    cancelTimer();

    const diag = run.diag?.toDiag() ?? null;
    const errorCode = outcome.ok ? null : outcome.code;
    if (run.automated) steps.recordHealth(run.automated, errorCode, diag);
    const { commandId, type, account } = request;
    log.info('perintah dieksekusi', {
      commandId,
      type,
      account,
      ok: outcome.ok,
      errorCode,
      ms: now() - startedAt,
      step: diag?.step,
    });
    const told = isUnsent(outcome, run) ? { ...outcome, code: 'not_sent' } : outcome;
    return diag ? { ...told, diag } : told;
  }

  return Object.freeze({ execute, returnDraft: createDraftReturn(deps, frame) });
}
