// The run of one command, from the scheduler's start to its outcome.
import { type HubCommandType, isWebOnlyCommandType } from '../../../../shared/assistant/command-types';
import type { CommandOutcome } from '../../../../shared/assistant/hub-command';
import { attempt } from '../../../../shared/base/attempt';
import type { SendGuardTicket } from '../../send-guard/send-ticket';
import type { PageWork } from '../executor/exec-request';
import type { ActivityNotes } from './activity-notes';
import { type CommandJob, type FinalStatus, unsentCode } from './command-job';
import { createDashboardCommands } from './dashboard-commands';
import type { DispatcherDeps } from './dispatcher-deps';
import { createExecution } from './execution';
import { detailOf, type Failure, failuresIn } from './failures';
import type { KeyedScheduler } from './keyed-scheduler';
import type { OriginChecks, Permission } from './origin-checks';
import { createPreflight } from './preflight';
import type { Results } from './results';
import { createTrackedTicket } from './tracked-ticket';

export type RunEnd = { outcome: CommandOutcome; status: FinalStatus };

export type CommandRunParts = {
  checks: OriginChecks;
  notes: ActivityNotes;
  results: Pick<Results, 'record'>;
  /** Who works in the services' pages. */
  pages: Pick<KeyedScheduler, 'submit'>;
  isShuttingDown: () => boolean;
};

/**
 * A refusal on the way to the work and a failure of the work both carry an outcome that is not ok,
 * so the status has to tell them apart. An expired command ends as rejected, while one that could
 * not be journaled ends as failed through ended().
 */
const rejected = (outcome: Failure): RunEnd => ({ outcome, status: 'rejected' });
const ended = (outcome: CommandOutcome): RunEnd => ({ outcome, status: outcome.ok ? 'succeeded' : 'failed' });

export function createCommandRun(
  deps: DispatcherDeps,
  { checks, notes, results, pages, isShuttingDown }: CommandRunParts,
) {
  const { ports, lang, log } = deps;
  const fail = failuresIn(lang);
  const runWebOnly = createDashboardCommands(deps);
  const preflight = createPreflight(deps);
  const execute = createExecution(deps, checks);

  function unexpected(err: unknown): Failure {
    log.error('perintah gagal tak terduga', { err });
    return fail('failed', 'res.failed', detailOf(err));
  }

  /** Nothing touches a page without its record on the disk: after a crash it must be known not to run it again. */
  async function runInPage(job: CommandJob, check: Permission, work: PageWork): Promise<CommandOutcome> {
    // Repeats that joined this job get their own running record, because after a restart each of
    // them may be delivered again under its own id. One record that cannot be written is enough to
    // stop the work for all of them.
    const isJournaled = [job, ...job.repeats].every(({ command, receivedAt }) =>
      results.record(command, receivedAt, 'running'),
    );
    // A throw is turned into an outcome here rather than further up, so that sendWithTicket still
    // gets to finalize its ticket with that outcome.
    if (isJournaled) return execute(job, check, work).catch(unexpected);
    // The executor will not see this ticket, so it is given back here, through the tracked wrapper
    // that also notes who settled it.
    if (work.type === 'message.send') work.sendGuard.release();
    return fail(unsentCode(job.command), 'res.storage');
  }

  /** The page is free for others while the guard waits, for the user's approval above all. */
  async function send(job: CommandJob, check: Permission): Promise<RunEnd> {
    // The guard is asked before anything is submitted to the pages, and a refusal ends the run
    // without ever queueing for one.
    const granted = await preflight(job, check);
    if (!granted.ok) return rejected(granted);
    return new Promise((resolve, reject) => {
      // The task settles when the send does, but its failure goes to the outer promise and not to
      // the page scheduler.
      pages.submit(checks.pageKeys(job.command), () => sendWithTicket(job, granted.ticket).then(resolve, reject));
    });
  }

  async function sendWithTicket(job: CommandJob, ticket: SendGuardTicket): Promise<RunEnd> {
    const { commandId, expiresAtMs } = job.command;
    const tracked = createTrackedTicket(ticket);
    // An error while settling is logged under the command's id, so trouble with the ticket does
    // not replace the outcome of the message itself.
    const settle = <T>(work: () => T) =>
      attempt(work, (err) => log.error('tiket pagar kirim gagal diselesaikan', { commandId, err }));

    try {
      // Time has passed in the guard and again in the page queue. The job may have been answered
      // by then, or a quit may have begun, and the early return still releases the ticket in the
      // finally block.
      if (job.isFinished || isShuttingDown()) return rejected(fail('interrupted', 'res.interrupted'));
      if (ports.clock.hubNow() >= expiresAtMs) return rejected(fail('expired', 'res.expired'));
      // The command may have waited for minutes, and the user may have switched something off meanwhile.
      const recheck = checks.preCheck(job.command);
      if (!recheck.ok) return rejected(recheck);

      // The fresh permission is passed on, not the one from before the wait, so the executor and
      // finalize() both work with the payload as it was just checked.
      const outcome = await runInPage(job, recheck, { type: 'message.send', sendGuard: tracked.ticket });
      const settledBy = settle(() => tracked.finalize(outcome, recheck.payload));
      if (settledBy && settledBy !== 'executor')
        log.warn('tiket dibiarkan terbuka eksekutor', { commandId, settledBy });
      return ended(outcome);
    } finally {
      settle(tracked.release); // only counts on the roads that never reached the executor
    }
  }

  async function run(job: CommandJob): Promise<RunEnd> {
    const { command } = job;
    const { service, account } = command;
    const type = command.type as HubCommandType; // others are not accepted
    const isWeb = command.origin === 'web';
    // Expiry is measured on the hub's clock, and the exact millisecond of expiresAtMs already
    // counts as expired.
    if (ports.clock.hubNow() >= command.expiresAtMs) return rejected(fail('expired', 'res.expired'));
    const check = checks.preCheck(command);
    if (!check.ok) return rejected(check);

    // The note speaks of the assistant's permission.
    notes.start(command.commandId, !isWeb && check.chatsWithheld === true);
    // Answered from the ports alone, with no journal record and no page.
    if (type === 'service.list') {
      return ended({ ok: true, result: { services: ports.serviceList({ service, account }, isWeb) } });
    }
    if (isWebOnlyCommandType(type)) return ended(await runWebOnly(job, type, check));
    return type === 'message.send' ? send(job, check) : ended(await runInPage(job, check, { type }));
  }

  /** Never fails. */
  return (job: CommandJob): Promise<RunEnd> => run(job).catch((err) => ended(unexpected(err)));
}
