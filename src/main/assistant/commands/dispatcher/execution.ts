// Hands a command to the executor, waits for it within bounds, and turns its answer into an outcome.
import { sanitizeAutomationDiag } from '../../../../shared/assistant/automation-diag';
import type { UnreadListResult } from '../../../../shared/assistant/command-results';
import type { CommandOutcome } from '../../../../shared/assistant/hub-command';
import { attempt } from '../../../../shared/base/attempt';
import { LIMITS } from '../../../../shared/base/identifiers';
import type { ExecOutcome, ExecRequest, PageWork } from '../executor/exec-request';
import { beginStep, type CommandJob, memberOf, originOf } from './command-job';
import type { DispatcherDeps } from './dispatcher-deps';
import { detailOf, failure, failuresIn } from './failures';
import { toJsonSafe } from './json-safe';
import type { OriginChecks, Permission } from './origin-checks';
import { dropUnreadAccounts, filterUnreadChats } from './unread-result';

/** So long an aborted execution may still answer. */
const abortGraceMs = 5_000;

export function createExecution(
  { ports, executor, sendGuard, team, lang, now, timers, log }: DispatcherDeps,
  checks: Pick<OriginChecks, 'preCheck'>,
) {
  const fail = failuresIn(lang);
  const tell = (what: string, work: () => void) => attempt(work, (err) => log.warn(`${what} tidak tercatat`, { err }));

  /** An unread chat proves that somebody has written. The proof never leaves this computer, so nothing is filtered. */
  function observeUnread({ services }: UnreadListResult) {
    for (const { account, chats = [] } of services) {
      for (const { chat, unread } of chats) if (unread > 0) sendGuard().observeIncoming(account, chat, now());
    }
  }

  function resultOf(raw: unknown, { type }: ExecRequest, check: Permission): unknown {
    const result = toJsonSafe(raw);
    if (type !== 'unread.list') return result;
    const list = result as UnreadListResult;
    tell('bukti pesan masuk', () => observeUnread(list));
    const { chatsAllowed = new Set(), excludeAccounts = [] } = check;
    return dropUnreadAccounts(filterUnreadChats(list, chatsAllowed), excludeAccounts);
  }

  function outcomeOf(answer: ExecOutcome, request: ExecRequest, check: Permission): CommandOutcome {
    const diag = sanitizeAutomationDiag(answer.diag);
    if (answer.diag && !diag) log.warn('diag eksekutor tidak valid dan dibuang', { commandId: request.commandId });
    const outcome = answer.ok
      ? attempt(
          () => ({ ok: true, result: resultOf(answer.result, request, check) }) as const,
          (error) => fail('failed', 'res.invalidResult', detailOf(error)),
        )
      : failure(answer.code, answer.message, answer.retryAt);
    return diag ? { ...outcome, diag } : outcome;
  }

  async function awaitExecutor(job: CommandJob, request: ExecRequest, check: Permission): Promise<CommandOutcome> {
    const { commandId } = request;
    const step = beginStep(job, timers, (signal) => executor.execute(request, signal));
    const end = await step.waitFor(request.deadline - now());
    if (end.state === 'answered') return outcomeOf(end.value, request, check);
    if (end.state === 'threw') {
      log.warn('eksekutor melempar error', { commandId, err: end.error });
      return fail('failed', 'res.failed', detailOf(end.error));
    }

    step.timeOut('batas waktu perintah habis');
    const late = await step.waitFor(abortGraceMs);
    if (late.state === 'answered' && late.value.ok) {
      log.info('perintah selesai tepat setelah batas waktu', { commandId });
      return outcomeOf(late.value, request, check);
    }
    if (late.state === 'answered' && !late.value.ok && late.value.code === 'not_sent') {
      return outcomeOf(late.value, request, check); // it knows more than that it was late
    }
    if (late.state === 'late') log.warn('eksekutor tidak berhenti setelah dibatalkan', { commandId });
    return fail('timeout', 'res.timeout');
  }

  return async function execute(job: CommandJob, check: Permission, work: PageWork): Promise<CommandOutcome> {
    const { command } = job;
    const { commandId } = command;
    const request: ExecRequest = {
      ...work,
      commandId,
      service: check.instance?.type ?? command.service,
      account: command.account,
      payload: check.payload,
      deadline: Math.min(ports.clock.toLocal(command.expiresAtMs), now() + LIMITS.commandTimeoutMs),
      origin: originOf(command),
      actorId: memberOf(command)?.id ?? null,
      ...(check.excludeAccounts && { excludeAccounts: check.excludeAccounts }),
      onTyping() {
        job.isTyping = true;
      },
      refusal() {
        const recheck = checks.preCheck(command);
        if (!recheck.ok) return recheck.error;
        return work.type === 'message.send' ? work.sendGuard.exec.mayGoOn() : null;
      },
    };
    if (work.type === 'unread.list') return awaitExecutor(job, request, check);

    tell('pengirim', () => team().sentBy?.begin(commandId, request.origin, memberOf(command)));
    try {
      return await awaitExecutor(job, request, check);
    } finally {
      tell('akhir pengirim', () => team().sentBy?.end(commandId));
    }
  };
}
