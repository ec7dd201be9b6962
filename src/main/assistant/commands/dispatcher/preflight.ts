// Asks the send guard for the permission to send one message. A guard that fails lets nothing through.
import { singleLine } from '../../../../shared/base/clean-text';
import type { GuardCommand, SendGuardTicket } from '../../send-guard/send-ticket';
import { beginStep, type CommandJob, memberOf, originOf } from './command-job';
import type { DispatcherDeps } from './dispatcher-deps';
import { type Failure, failure, failuresIn } from './failures';
import type { Permission } from './origin-checks';

/**
 * `endsAt` must already be in local time. Optional fields are left out altogether when there is no
 * service, delivery time or member.
 */
function guardCommandOf(job: CommandJob, { instance, payload }: Permission, endsAt: number): GuardCommand {
  const { command } = job;
  const actor = memberOf(command);
  return {
    command_id: command.commandId,
    type: 'message.send',
    origin: originOf(command),
    ...(instance && { service: instance.type, account: instance.id }),
    payload,
    expires_at: new Date(endsAt).toISOString(),
    ...(command.deliveredAt !== null && { delivered_at: command.deliveredAt }),
    ...(actor && { actor }),
  };
}

export function createPreflight({ ports, sendGuard, lang, now, timers, log }: DispatcherDeps) {
  const fail = failuresIn(lang);

  /** The caller settles the ticket, also when its job has ended meanwhile. */
  return async function preflight(
    job: CommandJob,
    check: Permission,
  ): Promise<{ ok: true; ticket: SendGuardTicket } | Failure> {
    const { commandId, expiresAtMs } = job.command;
    const asked = guardCommandOf(job, check, ports.clock.toLocal(job.command.expiresAtMs));
    const step = beginStep(job, timers, (signal) => sendGuard().preflight(asked, asked.origin, signal));
    // The expiry is on the hub's clock and `now()` on the local one, so it is converted before
    // subtracting. A local expiry of 100,000 at 80,000 leaves 20,000 ms to wait.
    const end = await step.waitFor(ports.clock.toLocal(expiresAtMs) - now());

    if (end.state === 'late') {
      step.timeOut('perintah kedaluwarsa selagi menunggu pagar kirim');
      // The guard may still grant a ticket after the wait has ended. Nobody receives it then, so
      // it is released here; otherwise it would stay open.
      step.settled
        .then((late) => late.state === 'answered' && late.value.kind === 'ticket' && late.value.release())
        .catch((err) => log.error('tiket pagar kirim gagal dilepas', { err }));
      return fail('expired', 'res.expired');
    }
    if (end.state === 'threw') {
      // The failure is returned in any case; only the log line is dropped once the job has
      // finished.
      if (!job.isFinished) log.error('pagar kirim gagal diperiksa', { commandId, err: end.error });
      return fail('not_sent', 'res.guardFailed');
    }
    const answer = end.value;
    if (answer.kind === 'ticket') return { ok: true, ticket: answer };
    log.info('kirim ditolak pagar kirim', { commandId, errorCode: answer.code, check: answer.check });
    // A guard message that is blank after `singleLine` would tell the sender nothing, so the
    // general text takes its place under the guard's own code. Otherwise the message goes out with
    // the guard's `retryAt`.
    return singleLine(answer.message) === ''
      ? fail(answer.code, 'res.guardFailed')
      : failure(answer.code, answer.message, answer.retryAt);
  };
}
