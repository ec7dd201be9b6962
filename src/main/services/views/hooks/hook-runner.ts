// Calls the feature hooks at fixed points of a view's life, one after the other, and decides which failures stop the
// view. A page must never load without its network route, so those failures do; most others are logged and skipped.
import type { ServiceInstance } from '../../../../shared/services/service';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import {
  type FeatureHook,
  type HookContext,
  type HookFailure,
  type HookStage,
  hookFailureOf,
  isNetworkFailure,
  type PageHookContext,
} from './feature-hook';

/**
 * Each awaited step has this time for itself. Three view steps that hang and are skipped hold a
 * view up for 90 seconds.
 */
export const HOOK_TIMEOUT_MS = 30_000;

export type HookRunnerDeps = {
  log: Pick<Logger, 'debug' | 'info' | 'warn' | 'error'>;
  /** Asked anew by each operation. */
  hooks: () => readonly FeatureHook[];
  timers: Timers;
  timeoutMs?: number;
};
export type SessionState = 'none' | 'pending' | 'ok' | 'failed';
export type ChangeOutcome = { reload: boolean; failure: HookFailure | null };
export type HookRunner = ReturnType<typeof createHookRunner>;

/**
 * Running jobs keep hold of this object after it has left the map, so they can still see that
 * their service was removed.
 */
type Partition = {
  state: SessionState;
  /**
   * Shared by all who ask while the setup is pending; null before and after.
   */
  setup: Promise<void> | null;
  /** Setups and changes of one partition run one after the other. */
  lastJob: Promise<unknown>;
  /**
   * Never cleared: a service that comes back under the same id gets a new object.
   */
  isRemoved: boolean;
};

class HookTimeout extends Error {
  override readonly name = 'HookTimeout';
}

/**
 * The id "chat-00000a" gives "persist:svc-chat-00000a". Changes and removals derive the key this
 * way while setups and views take it from their context, so both must agree, or a change would not
 * find the session's state.
 */
export const partitionOf = (serviceId: string) => `persist:svc-${serviceId}`;

/**
 * The log gets the name and code of an error but not its message. A thrown value that is no
 * `Error` adds nothing.
 */
const factsOf = (error: unknown) =>
  error instanceof Error ? { errName: error.name, errCode: 'code' in error ? error.code : undefined } : {};

export function createHookRunner({ log, hooks, timers, timeoutMs = HOOK_TIMEOUT_MS }: HookRunnerDeps) {
  const partitions = new Map<string, Partition>();
  // What a new record under the same name has to wait for; an entry goes once its removal is over.
  const removals = new Map<string, Promise<unknown>>();
  const quietLog = createQuietLog(log, timers.monotonicMs);

  function partitionFor(name: string): Partition {
    const known = partitions.get(name);
    if (known) return known;
    // A service may exist again under the id of a removed one. What its removal still tears down must be gone first.
    const lastJob = removals.get(name) ?? Promise.resolve();
    const made: Partition = { state: 'none', setup: null, lastJob, isRemoved: false };
    partitions.set(name, made);
    return made;
  }

  function enqueue<T>(partition: Partition, job: () => Promise<T>): Promise<T> {
    // `lastJob` is always stored with its failure caught, so the next job starts after a failed
    // one too, while the caller still sees the failure in `result`. A job must not wait for
    // another job of its own partition, which cannot start before it ends.
    const result = partition.lastJob.then(job);
    partition.lastJob = result.catch(() => {});
    return result;
  }

  async function withTimeout<T>(step: () => T | Promise<T>): Promise<T> {
    let cancel = () => {};
    const timeout = new Promise<never>((_, reject) => {
      cancel = timers.after(timeoutMs, () => reject(new HookTimeout('kait tidak selesai dalam batas waktu')));
    });
    try {
      // The step is called inside the `try`, so one that throws at once also cancels the timer.
      // Losing the race does not stop a step: it runs on, and its late answer is ignored.
      return await Promise.race([step(), timeout]);
    } finally {
      cancel();
    }
  }

  // Logs and wraps the error but does not throw; the caller decides whether to throw the failure
  // or return it.
  function fatal(hook: FeatureHook, stage: HookStage, error: unknown): HookFailure {
    const failure = hookFailureOf(hook.name, stage, error);
    const { networkCode } = failure;
    const isTimeout = error instanceof HookTimeout;
    log.warn('kait layanan gagal', { hook: hook.name, stage, isTimeout, networkCode, ...factsOf(error) });
    return failure;
  }

  function skip(hook: FeatureHook, step: string, error: unknown) {
    const details = { hook: hook.name, step, ...factsOf(error) };
    // The key names the hook and the step but no service, so the same step failing for several
    // services shares one quiet period.
    quietLog.warn(`${hook.name}:${step}`, 'kait layanan melempar; dilewati', details);
  }

  /** Calls a step of every hook that has it and waits for none. */
  function announce(step: string, call: (hook: FeatureHook) => unknown) {
    for (const hook of hooks()) {
      try {
        const answer = call(hook);
        // Nobody waits for this promise, so without the `catch` its failure would be an unhandled
        // rejection.
        if (answer instanceof Promise) answer.catch((error: unknown) => skip(hook, step, error));
      } catch (error) {
        skip(hook, step, error);
      }
    }
  }

  async function setUpSession(partition: Partition, context: HookContext) {
    try {
      for (const hook of hooks()) {
        // Looked at before each hook, because the removal can come while the previous one is
        // awaited. The setup then ends without a failure, and the state does not become "ok".
        if (partition.isRemoved) return;
        if (!hook.onSession) continue;
        await withTimeout(() => hook.onSession?.(context)).catch((error: unknown) => {
          throw fatal(hook, 'session', error);
        });
      }
      partition.state = 'ok';
    } catch (failure) {
      partition.state = 'failed';
      throw failure;
    } finally {
      partition.setup = null;
    }
  }

  return Object.freeze({
    sessionState: (partition: string): SessionState => partitions.get(partition)?.state ?? 'none',

    /** Fails with a `HookFailure`; the next call then runs every step again. */
    ensureSession(context: HookContext): Promise<void> {
      const partition = partitionFor(context.partition);
      // "none" and "failed" fall through to a new setup, which begins with the first hook.
      if (partition.state === 'ok') return Promise.resolve();
      if (partition.state === 'pending' && partition.setup) return partition.setup;
      partition.state = 'pending';
      // The job starts in a later microtask even when the queue is empty. So `setup` is assigned
      // before the job's `finally` clears it, and not the other way round.
      partition.setup = enqueue(partition, () => setUpSession(partition, context));
      return partition.setup;
    },

    /** Fails with a `HookFailure` only for want of a network route. */
    async view(context: PageHookContext): Promise<void> {
      // Looked up without making a record, and not queued: view steps may run beside a change of
      // the same service.
      const partition = partitions.get(context.partition);
      for (const hook of hooks()) {
        if (partition?.isRemoved) return;
        if (!hook.onView) continue;
        try {
          await withTimeout(() => hook.onView?.(context));
        } catch (error) {
          // A timeout counts like any other error: it stops the view when the "network" hook hangs
          // and is skipped for another hook.
          if (isNetworkFailure(hook.name, error)) throw fatal(hook, 'view', error);
          skip(hook, 'view', error);
        }
      }
    },

    // Unlike in `view`, a failure of the "network" hook is skipped here too, so this does not
    // reject because of a hook.
    async reload(context: PageHookContext): Promise<void> {
      for (const hook of hooks()) {
        if (!hook.onReload) continue;
        await withTimeout(() => hook.onReload?.(context)).catch((error: unknown) => skip(hook, 'reload', error));
      }
    },

    domReady: (context: PageHookContext) => announce('domReady', (hook) => hook.onDomReady?.(context)),
    popup: (context: PageHookContext) => announce('popup', (hook) => hook.onPopup?.(context)),

    instanceChanged(
      previous: ServiceInstance,
      next: ServiceInstance,
      contextOf: () => HookContext | undefined,
    ): Promise<ChangeOutcome> {
      const partition = partitionFor(partitionOf(next.id));
      return enqueue(partition, async () => {
        // Read when the job's turn comes, not when the change was reported: a setup queued before
        // it may have made the session "ok" by then.
        const context = partition.state === 'ok' ? contextOf() : undefined;
        let reload = false;
        for (const hook of hooks()) {
          if (partition.isRemoved) break;
          if (!hook.onInstanceChanged) continue;
          try {
            const answer = await withTimeout(() => hook.onInstanceChanged?.(previous, next, context));
            if (answer === true) reload = true;
          } catch (error) {
            if (isNetworkFailure(hook.name, error)) {
              // "failed" makes the next `ensureSession` run every step again. A session that was
              // never set up stays at "none".
              if (partition.state !== 'none') partition.state = 'failed';
              // Ends the round: later hooks do not hear of the change, and a reload that an
              // earlier hook asked for is dropped.
              return { reload: false, failure: fatal(hook, 'change', error) };
            }
            skip(hook, 'change', error);
          }
        }
        return { reload, failure: null };
      });
    },

    viewDestroyed: (serviceId: string) => announce('viewDestroyed', (hook) => hook.onViewDestroyed?.(serviceId)),
    userRetry: (serviceId: string) => announce('userRetry', (hook) => hook.onUserRetry?.(serviceId)),

    /** A running setup or change of the service ends before its next hook. */
    async instanceRemoved(serviceId: string, name = partitionOf(serviceId)): Promise<void> {
      const removed = partitions.get(name);
      // Marking and deleting happen before the first wait. Running jobs stop at their next hook,
      // and whoever asks from now on gets a new record.
      if (removed) removed.isRemoved = true;
      partitions.delete(name);

      const removal = (async () => {
        for (const hook of hooks()) {
          if (!hook.onInstanceRemoved) continue;
          await withTimeout(() => hook.onInstanceRemoved?.(serviceId)).catch((error: unknown) =>
            skip(hook, 'instanceRemoved', error),
          );
        }
      })();
      // The removal steps do not wait for a job that is still running, so a new record must wait
      // for both, and for an earlier removal under the same name.
      const all = Promise.all([removal, removed?.lastJob, removals.get(name)]);
      removals.set(name, all);
      void all.then(() => {
        // A second removal may have put its own promise here meanwhile; that one must stay.
        if (removals.get(name) === all) removals.delete(name);
      });
      await removal;
    },
  });
}
