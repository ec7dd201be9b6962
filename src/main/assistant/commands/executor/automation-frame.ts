// Carries every command that works in a page: one at a time in each service, with its view awake, and, where the
// command takes the page over, only while the user is not typing and with their chat put back afterwards.
import type { Page } from '../../../../host/api';
import type { CommandGiver } from '../../../../shared/assistant/activity-entry';
import { errName } from '../../../../shared/base/error-name';
import { LIMITS } from '../../../../shared/base/identifiers';
import type { ServiceInstance } from '../../../../shared/services/service';
import { getDefinition } from '../../../services/catalog/catalog';
import { type AutomationContext, type CommandPort, NO_COMMAND, type ServiceAdapter } from '../../automation/adapter';
import type { DiagRecorder } from '../../automation/diag-recorder';
import { AutomationError, isAbortLike, isAutomationError, throwIfAborted } from '../../automation/errors';
import type { PageDriver } from '../../automation/page-driver';
import { stepTimeout } from '../../automation/waits';
import type { CommandRun, ExecutorDeps } from './executor-deps';
import { codeOf, resolveViewError } from './failure-rules';
import { createKeyedLock, waitOrAbort } from './keyed-lock';
import { captureUsersChat } from './users-chat';

type PageWork<T> = (driver: PageDriver, context: AutomationContext) => Promise<T>;
type Timing = Pick<CommandRun, 'signal' | 'deadline'>;

/** The command takes the page over, unless its fast path, which only looks, has an answer. */
type Exclusive<T> = {
  type: string;
  givenBy?: CommandGiver;
  adapter: ServiceAdapter;
  fastPath?: PageWork<T | null>;
  /** The user's chat is not worth a load of the whole page. */
  neverReloads?: boolean;
};
type Asked = { diag?: DiagRecorder; command?: Partial<CommandPort> };
/**
 * Without `exclusive` the work runs under lock and lease only: no fast path, no hold on the page
 * and no care for the user's chat.
 */
export type PageJob<T> = Asked & {
  service: ServiceInstance;
  exclusive?: Exclusive<T>;
  work: PageWork<T>;
};

export function resolveHomeUrl(candidates: ReadonlyArray<string | undefined>): string {
  // The first candidate that parses as http or https wins. A missing one becomes '', which does
  // not parse, so gaps in the list are harmless.
  const address = candidates.find((one = '') => URL.canParse(one) && /^https?:$/.test(new URL(one).protocol));
  if (address === undefined) throw new AutomationError('failed', 'serviceAddressInvalid');
  const home = new URL(address);
  // The path "/app" becomes "/app/"; without the slash, a relative address resolved against it
  // would lose "app".
  if (!home.pathname.endsWith('/')) home.pathname += '/';
  return home.href;
}

export type AutomationFrame = ReturnType<typeof createAutomationFrame>;

export function createAutomationFrame({ views, homeUrl, createDriver, now, log }: ExecutorDeps) {
  const lock = createKeyedLock();

  const contextOf = (
    service: ServiceInstance,
    { signal, deadline }: Timing,
    { diag, command }: Asked = {},
  ): AutomationContext => ({
    signal,
    deadline,
    now,
    homeUrl: resolveHomeUrl([homeUrl(service), service.url, getDefinition(service.type)?.url]),
    instanceId: service.id,
    log: log.child(service.type),
    diag,
    command: { ...NO_COMMAND, ...command },
  });

  async function tryFastPath<T>({ exclusive }: PageJob<T>, driver: PageDriver, context: AutomationContext) {
    try {
      // Null stands for "no answer", so a fast path cannot return null as its result.
      return (await exclusive?.fastPath?.(driver, context)) ?? null;
    } catch (error) {
      // An abort has to end the command. Any other failure only means that the full way is taken.
      if (isAbortLike(error) || context.signal.aborted) throw error;
      log.debug('jalur cepat tidak dipakai', { errorCode: codeOf(error) });
      return null;
    }
  }

  type Progress<T> = { onStart: () => void; onValue: (value: T) => void };

  async function workIn<T>(
    page: Page,
    job: PageJob<T>,
    context: AutomationContext,
    { onStart, onValue }: Progress<T>,
  ): Promise<T> {
    const { exclusive } = job;
    const { signal, deadline, instanceId } = context;
    const driver = createDriver(page, instanceId);
    throwIfAborted(signal);
    const seen = await tryFastPath(job, driver, context);
    if (seen !== null) return seen;

    const { type = '', givenBy } = exclusive ?? {};
    // Taken only after the fast path found nothing. Should this throw, the `try` below is never
    // entered and there is nothing to give back.
    const giveBack =
      exclusive && (await views.automation.acquireAutomation(instanceId, { type, givenBy, signal, deadline }));
    let settleChat: Awaited<ReturnType<typeof captureUsersChat>> | undefined;
    try {
      // Waiting for the hold can take a while, so the signal is checked again before the page is
      // touched.
      throwIfAborted(signal);
      onStart();
      settleChat = exclusive && (await captureUsersChat(exclusive.adapter, driver, context));
      const value = await job.work(driver, context);
      // Hands the value over before `finally` begins to restore the chat.
      if (exclusive) onValue(value);
      return value;
    } finally {
      // A reload to bring the chat back is allowed only in the service now on view, and not where
      // the command rules it out.
      const isBack = await settleChat?.({ mayReload: !exclusive?.neverReloads && views.active() === instanceId });
      // Passes true only when the restoring reported false. If no chat was captured, `isBack` is
      // undefined and false is passed.
      giveBack?.(isBack === false);
    }
  }

  async function workUnderLock<T>(timing: Timing, job: PageJob<T>, onValue: (value: T) => void): Promise<T> {
    const { service } = job;
    const viewWaitMs = stepTimeout({ deadline: timing.deadline, now }, LIMITS.serviceReadyTimeoutMs);
    // Built before the lease is asked for, so a service without a usable address fails without
    // waking its view.
    const context = contextOf(service, timing, job);
    let hasStarted = false;
    const leased = views.automation.withLease(service.id, viewWaitMs, (page) =>
      workIn(page, job, context, {
        onStart() {
          hasStarted = true;
        },
        onValue,
      }),
    );
    try {
      // A command that has not started ends with its signal; its lease runs out later without touching the page.
      await waitOrAbort(leased, timing.signal).catch((reason) => {
        // Once work has begun, an abort is swallowed here and the next line waits for the work to
        // wind down by itself. Leaving earlier would free the lock while the page is still in use.
        if (!hasStarted) throw reason;
      });
      return await leased;
    } catch (error) {
      // Errors from started work, known errors and aborts pass unchanged. What remains arose while
      // the view was being prepared and is translated below.
      if (hasStarted || isAutomationError(error) || isAbortLike(error) || timing.signal.aborted) throw error;
      const known = resolveViewError(error);
      if (!known) log.warn('view layanan gagal disiapkan', { id: service.id, error: errName(error) });
      throw known ?? new AutomationError('failed', 'serviceNotLoaded');
    }
  }

  return Object.freeze({
    contextOf,
    /** The value does not wait for the user's chat to come back; the lock, the lease and the hold do. */
    withDriver: <T>(timing: Timing, job: PageJob<T>) =>
      new Promise<T>((resolve, reject) => {
        // A promise settles once. For exclusive work `onValue` resolves it early, so the later
        // `resolve` has no effect, and an error while the chat is restored no longer reaches the
        // caller.
        lock.run(job.service.id, timing.signal, () => workUnderLock(timing, job, resolve)).then(resolve, reject);
      }),
  });
}
