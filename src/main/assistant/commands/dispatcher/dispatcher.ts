// The one way in for the hub's commands. Each runs at most once and gets one answer, however often it is delivered.

import { ackFrame, type CommandOutcome, type HubCommand } from '../../../../shared/assistant/hub-command';
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { CommandDispatcher } from '../../../online/hub/remote-commands';
import { checkAcceptance } from './acceptance';
import { createActivityNotes } from './activity-notes';
import { type CommandJob, isForgotten, memberOf, unsentCode } from './command-job';
import { awaitsRedelivery, isGivenUp } from './command-journal';
import { createCommandRun, type RunEnd } from './command-run';
import type { DispatcherDeps } from './dispatcher-deps';
import { type Failure, failuresIn } from './failures';
import type { CommandJournalRecord } from './journal-record';
import { KeyedScheduler } from './keyed-scheduler';
import { createOriginChecks } from './origin-checks';
import { createResults } from './results';
import { sendKey } from './same-send';
import { createUnheardAnswers } from './unheard-answers';

const maxConcurrent = 3;
const IDLE_CHECK_MS = 5;

const asRepeat = (outcome: CommandOutcome): CommandOutcome =>
  outcome.ok && isRecord(outcome.result) ? { ...outcome, result: { ...outcome.result, duplicate: true } } : outcome;

export function createDispatcher(deps: DispatcherDeps): CommandDispatcher {
  const { ports, journal, activity, sessionId, lang, now, timers, log } = deps;
  const quietLog = createQuietLog(log, now);
  const jobs = new Map<string, CommandJob>();
  let isShuttingDown = false;

  const fail = failuresIn(lang);
  const interrupted = () => fail('interrupted', 'res.interrupted');
  /** What a quit leaves undone. Only of a message that was being typed may anything have left. */
  const cutShort = ({ command, isTyping }: CommandJob) =>
    command.type === 'message.send' && !isTyping ? fail('not_sent', 'res.closedBefore') : interrupted();
  const takenBack = () => fail('taken_back', 'res.takenBack');
  /** What an assistant sends stays its own until it is typed; a person at the dashboard may leave once it is given. */
  const canTakeBack = ({ type, origin }: HubCommand) => type === 'message.send' && origin === 'ai';
  const nowIso = () => new Date(now()).toISOString();
  const logFailure = (err: unknown) => log.error('gagal menangani perintah', { err });
  const acknowledge = ({ commandId }: HubCommand) => void ports.send(ackFrame(commandId));

  /** Who works in the services' pages. */
  const pages = new KeyedScheduler(maxConcurrent, logFailure);
  /** Keeps messages in their order while they wait for their permission. */
  const sends = new KeyedScheduler(Number.POSITIVE_INFINITY, logFailure);
  const checks = createOriginChecks(deps);
  const notes = createActivityNotes(deps);
  const results = createResults(deps);
  const unheard = createUnheardAnswers(now);
  const run = createCommandRun(deps, { checks, notes, results, pages, isShuttingDown: () => isShuttingDown });

  function onCommand(command: HubCommand) {
    const { commandId } = command;
    if (journal.isReadOnly()) {
      log.warn('jurnal tidak terbaca; perintah ditolak', { commandId });
      results.send(commandId, fail('failed', 'res.journalUnreadable'));
      return notes.add(command, nowIso(), 'rejected', 'failed');
    }
    if (jobs.has(commandId)) {
      acknowledge(command);
      return command.isAbandoned ? noteAbandoned(commandId) : undefined;
    }
    const record = journal.get(commandId);
    if (record) return onKnownCommand(command, record);
    if (command.deliveredAt === null) return acceptNew(command, nowIso());

    log.warn('perintah pernah dikirim tetapi tidak ada di jurnal; tidak dijalankan', { commandId });
    finishEarly(command, nowIso(), fail('interrupted', 'res.deliveredElsewhere'), 'rejected');
  }

  function onKnownCommand(command: HubCommand, record: CommandJournalRecord) {
    const isOfThisRun = record.sessionId === sessionId;
    if (record.state === 'done') results.resend(record);
    else if (isOfThisRun && (record.state === 'running' || isShuttingDown)) acknowledge(command);
    else if (record.state === 'queued') acceptNew(command, record.receivedAt);
    else finishEarly(command, record.receivedAt, interrupted(), 'failed');
  }

  /** The journal keeps the refusal, so that another delivery gets the same answer. */
  function finishEarly(command: HubCommand, receivedAt: string, refusal: Failure, status: 'rejected' | 'failed') {
    results.answer(command, receivedAt, refusal);
    notes.add(command, receivedAt, status, refusal.error.code);
  }

  function acceptNew(command: HubCommand, receivedAt: string) {
    const { commandId, type, account, origin } = command;
    const refusal = checkAcceptance(command, ports.clock.hubNow(), lang());
    if (refusal) return finishEarly(command, receivedAt, refusal, 'rejected');
    const first = sameSendUnderWay(command);
    if (!first && command.isAbandoned && canTakeBack(command)) {
      return finishEarly(command, receivedAt, takenBack(), 'rejected');
    }
    if (first && deps.sendGuard().awaitsUser(first.command.commandId)) {
      return finishEarly(command, receivedAt, fail('approval_pending', 'res.approvalPending'), 'rejected');
    }
    if (!results.record(command, receivedAt, 'queued')) {
      return finishEarly(command, receivedAt, fail(unsentCode(command), 'res.storage'), 'failed');
    }
    acknowledge(command);
    notes.add(command, receivedAt, 'received');
    log.info('perintah diterima', { commandId, type, account, origin, memberId: memberOf(command)?.id });

    const cancelExpiry = timers.after(command.expiresAtMs - ports.clock.hubNow(), () =>
      attempt(expireQueued, logFailure),
    );
    const job: CommandJob = {
      command,
      receivedAt,
      handle: null,
      cancelExpiry,
      controller: null,
      repeats: [],
      isAbandoned: command.isAbandoned === true,
      isTyping: false,
      isFinished: false,
    };
    jobs.set(commandId, job);
    if (first) return joinRepeat(first, job);
    const earlier = checks.preCheck(command).ok && unheard.take(command);
    if (earlier) return complete(job, { ...earlier, outcome: asRepeat(earlier.outcome) });
    job.handle =
      type === 'message.send'
        ? sends.submit([`${origin}:${account}`], () => runJob(job))
        : pages.submit(checks.pageKeys(command), () => runJob(job));

    function expireQueued() {
      if (job.handle?.cancel()) complete(job, { outcome: fail('expired', 'res.expired'), status: 'rejected' });
    }
  }

  /** A message of which nothing is typed ends here, unless the user has the last word on it. */
  function noteAbandoned(commandId: string) {
    log.info('penelepon tidak lagi menunggu perintah', { commandId });
    const job = jobs.get(commandId);
    if (!job) return unheard.noteAbandoned(commandId);
    job.isAbandoned = true;
    const asked = [...jobs.values()].find(({ repeats }) => repeats.includes(job)) ?? job;
    if (!isForgotten(asked) || deps.sendGuard().noteAbandoned(asked.command.commandId)) return;
    if (asked.isTyping || !canTakeBack(asked.command)) return;
    callBack(asked, takenBack());
  }

  /** Of a message nothing may be typed yet. */
  function callBack(job: CommandJob, refusal: Failure) {
    complete(job, { outcome: refusal, status: 'rejected' });
    abort(job, 'perintah ditarik');
  }

  function sameSendUnderWay(command: HubCommand) {
    const key = sendKey(command);
    return key === null ? undefined : [...jobs.values()].find((job) => sendKey(job.command) === key);
  }

  function joinRepeat(first: CommandJob, repeat: CommandJob) {
    first.repeats.push(repeat);
    // After a crash it must not be sent on behalf of the second one either.
    if (journal.get(first.command.commandId)?.state === 'running') {
      results.record(repeat.command, repeat.receivedAt, 'running');
    }
  }

  async function runJob(job: CommandJob) {
    job.cancelExpiry();
    if (job.isFinished) return;
    // Its record stays queued: the next run of the application takes it when the hub delivers it again.
    if (isShuttingDown) return drop(job);
    const end = await run(job);
    if (!job.isFinished) unheard.keep(job, end);
    complete(job, end);
  }

  function drop(job: CommandJob) {
    job.isFinished = true;
    job.handle?.cancel();
    job.cancelExpiry();
    jobs.delete(job.command.commandId);
  }

  const abort = (job: CommandJob, reason: string) => job.controller?.abort(new DOMException(reason, 'AbortError'));

  function complete(job: CommandJob, end: RunEnd) {
    if (job.isFinished) return;
    drop(job);
    const { commandId, type } = job.command;
    let outcome = results.fit(commandId, end.outcome);
    let status = end.status === 'succeeded' && !outcome.ok ? 'failed' : end.status;
    if (isShuttingDown && !outcome.ok && outcome.error.code !== 'not_sent') {
      outcome = cutShort(job);
      status = 'failed';
    }
    const errorCode = outcome.ok ? null : outcome.error.code;
    const isSent = results.answer(job.command, job.receivedAt, outcome);
    notes.end(commandId, status, errorCode);
    log.info('perintah selesai', { commandId, type, status, errorCode, isSent });
    for (const repeat of job.repeats) complete(repeat, { outcome: asRepeat(outcome), status });
  }

  return Object.freeze<CommandDispatcher>({
    handleCommand: (command) => attempt(() => onCommand(command), logFailure),
    handleResultAck(commandId, applied) {
      journal.markAcked(commandId);
      quietLog.debug('result_ack', 'hasil diterima hub', { commandId, applied });
    },
    handleAbandoned: noteAbandoned,
    handleRevoked(commandId) {
      const job = jobs.get(commandId);
      if (!job) return;
      checks.revoke(job.command);
      if (!job.isTyping) callBack(job, fail('permission_denied', 'res.revoked'));
    },
    resendUnacked() {
      let count = 0;
      for (const record of journal.unacked()) {
        if (!results.resend(record)) break;
        count++;
      }
      if (count > 0) log.info('hasil dikirim ulang', { count });
      return count;
    },

    recoverStale() {
      // These may have touched a page, so they are never repeated. Their answers go out after the hello.
      const ended = journal.convertStaleRunning(sessionId, interrupted());
      for (const { commandId } of ended) notes.endIfInFlight(commandId, 'failed', 'interrupted');
      const waiting = journal.all().filter((record) => awaitsRedelivery(record, sessionId));
      activity.sweepStale(nowIso(), new Set(waiting.map(({ commandId }) => commandId)));
      if (ended.length > 0) log.warn('perintah yang terputus tidak diulang', { count: ended.length });
      if (waiting.length > 0) log.info('perintah menunggu dikirim ulang oleh hub', { count: waiting.length });
      return ended.length;
    },
    prune() {
      const hubNow = ports.clock.hubNow();
      const givenUp = journal.all().filter((record) => isGivenUp(record, sessionId, hubNow));
      const removed = journal.prune(hubNow, sessionId);
      for (const { commandId } of givenUp) notes.endIfInFlight(commandId, 'rejected', 'expired');
      return removed;
    },

    cancelAll() {
      unheard.clear();
      const cancelled = [...jobs.values()].reverse(); // the newest first, so that none moves up
      for (const job of cancelled) {
        drop(job);
        abort(job, 'perangkat dilepas dari hub');
        notes.end(job.command.commandId, 'failed', 'interrupted');
      }
      return cancelled.length;
    },
    clearJournal: () => journal.erase(),

    shutdown() {
      isShuttingDown = true;
      const waiting = [...jobs.values()].filter(({ handle }) => !handle?.isStarted());
      for (const job of waiting) drop(job);
      if (waiting.length > 0) log.info('perintah antre dilepas untuk run berikutnya', { count: waiting.length });
      return waiting.length;
    },
    pending: () => jobs.size,
    async idle(timeoutMs = 30_000) {
      const endMs = timers.monotonicMs() + timeoutMs;
      while (jobs.size > 0 || pages.running() > 0) {
        if (timers.monotonicMs() >= endMs) return false;
        await new Promise<void>((resume) => timers.after(IDLE_CHECK_MS, resume));
      }
      return true;
    },
    interruptRunning() {
      const running = [...jobs.values()].filter(({ handle }) => handle?.isStarted());
      for (const job of running) {
        abort(job, 'aplikasi ditutup');
        complete(job, { outcome: cutShort(job), status: 'failed' });
      }
      return running.length;
    },
    flush() {
      journal.flush();
      activity.flush();
    },
  });
}
