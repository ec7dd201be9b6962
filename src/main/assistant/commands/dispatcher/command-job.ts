// One accepted command, from its acceptance until its answer.
import type { CommandActor, CommandOrigin, HubCommand } from '../../../../shared/assistant/hub-command';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import type { ScheduleHandle } from './keyed-scheduler';

export type CommandJob = {
  readonly command: HubCommand;
  readonly receivedAt: string;
  /** Null until the scheduler has answered; the job may have run by then. */
  handle: ScheduleHandle | null;
  cancelExpiry: CancelTimer;
  /** Aborts the step that is under way. */
  controller: AbortController | null;
  /** The same message, asked for once more: they get this one's answer. */
  readonly repeats: CommandJob[];
  /** Whoever asked has left, and hears no answer any more. */
  isAbandoned: boolean;
  /** Some of the message may stand in the page by now. */
  isTyping: boolean;
  /** Answered or dropped: whatever resumes after a wait does nothing more. */
  isFinished: boolean;
};

export type FinalStatus = 'succeeded' | 'failed' | 'rejected';

/** Of all who asked for the message, none waits for its answer any more. */
export const isForgotten = ({ isAbandoned, repeats }: CommandJob) =>
  isAbandoned && repeats.every((repeat) => repeat.isAbandoned);

/** For a failure that came before anything was done. Of a message, "failed" would mean that it may have left. */
export const unsentCode = ({ type }: HubCommand) => (type === 'message.send' ? 'not_sent' : 'failed');

export const memberOf = ({ actor }: HubCommand): CommandActor | null => (actor.ok ? actor.actor : null);
export const originOf = ({ origin }: HubCommand): CommandOrigin => (origin === 'web' ? 'web' : 'ai');

export type Settled<T> = { state: 'answered'; value: T } | { state: 'threw'; error: unknown };

/** Begins a step of the job that can be aborted, and waited for more than once. */
export function beginStep<T>(job: CommandJob, timers: Timers, work: (signal: AbortSignal) => Promise<T>) {
  const controller = new AbortController();
  job.controller = controller;
  const settled = (async () => work(controller.signal))().then(
    (value): Settled<T> => ({ state: 'answered', value }),
    (error): Settled<T> => ({ state: 'threw', error }),
  );
  return {
    settled,
    waitFor: (limitMs: number) =>
      withTimeLimit<Settled<T> | { state: 'late' }>(timers, limitMs, settled, () => ({ state: 'late' })),
    timeOut: (reason: string) => controller.abort(new DOMException(reason, 'TimeoutError')),
  };
}
