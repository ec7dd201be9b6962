// The one DevTools protocol connection to a page. Each consumer keeps a state of its own in the page, its frames and
// workers; when the connection is lost, all of it is brought back.
import type { Page } from '../../../../host/api';
import { createEndings } from '../../../../shared/base/endings';
import { isRecord } from '../../../../shared/base/identifiers';
import { createQuietLog, type QuietLog } from '../../../base/limits/quiet-log';
import type { LogDetails, Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { Timers } from '../../../base/timing/timers';
import type { DebuggerConsumer, DebuggerSend, DebuggerTarget } from '../../views/manager/manager-deps';

/**
 * A lease is tied to one slot. Once that slot is released or another consumer takes its name,
 * refresh answers false and release does nothing.
 */
export type DebuggerLease = {
  /** Brings the page to the consumer's present state. False: it could not be done now. */
  refresh(): Promise<boolean>;
  release(): Promise<void>;
};
export type ConnectionUser = { readonly name: string; readonly consumer: DebuggerConsumer; readonly log: Logger };
/**
 * The promise in refreshing belongs to a refresh that is queued but has not started; it is null at
 * other times.
 */
type Slot = ConnectionUser & { refreshing: Promise<boolean> | null };
type Child = DebuggerTarget & { readonly sessionId: string };

export type PageConnection = ReturnType<typeof createPageConnection>;
export type PageConnectionDeps = { page: Page; timers: Timers; log: Logger; onEnded: () => void };

const PROTOCOL_VERSION = '1.3';
const THE_PAGE: DebuggerTarget = Object.freeze({ sessionId: null, type: 'page' });
/** New frames and workers stop before their first line, until the consumers have had their turn. */
const FOLLOW_CHILDREN = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };

const COMMAND_LIMIT_MS = 10_000;
const CHILD_LIMIT_MS = 1_000; // it stands still meanwhile
/**
 * Indexed by retries: waits of 250, 1,000 and 5,000 ms, and no entry for a fourth try.
 */
const reattachDelaysMs = [250, 1_000, 5_000];
const devToolsSettleMs = 250;
/** Open developer tools set the page up their own way, in several steps. */
const devToolsOpenReapplyMs = [1_500, 5_000];

export function createPageConnection({ page, timers, log: commonLog, onEnded }: PageConnectionDeps) {
  const browser = page.debugger;
  // Keyed by consumer name. Jobs hold on to the slot object and compare it with the one stored
  // here, which is how they notice that it was replaced or released.
  const slots = new Map<string, Slot>();
  const children = new Map<string, Child>();
  const quietLogs = new Map<Logger, QuietLog>(); // a consumer may bring a log of its own
  const undo = createEndings();
  let lastJob: Promise<unknown> = Promise.resolve();
  let isEnded = false;
  let retries = 0;
  // The planned repairs. They are cancelled as a group whenever a newer reason for a repair makes
  // them out of date.
  const repairs = createEndings();

  function tell(level: 'debug' | 'info' | 'warn', message: string, details: LogDetails, log = commonLog) {
    const { consumer = '', target = '' } = details;
    if (!quietLogs.has(log)) quietLogs.set(log, createQuietLog(log, timers.monotonicMs));
    // The key holds message, consumer and target type, so the quiet log can tell the same trouble
    // of two consumers apart.
    quietLogs.get(log)![level](`${message} ${consumer} ${target}`, message, { page: page.id, ...details });
  }

  const within = <T>(limitMs: number, answer: Promise<T>, question: string) =>
    withTimeLimit(timers, limitMs, answer, () => {
      throw new Error(`${question} tidak dijawab dalam batas waktu`);
    });

  /** One after the other, also when one fails. */
  function enqueue<T>(job: () => Promise<T>): Promise<T> {
    // The stored tail has its rejection swallowed, so the next job starts whatever happened to
    // this one, while the caller still gets the failure through result.
    const result = lastJob.then(job);
    lastJob = result.catch(() => {});
    return result;
  }

  // Runs once, by the last release or by the page's destruction. The flag is set before the rest,
  // so a call that comes back here through onEnded or a listener returns at once.
  function end() {
    if (isEnded) return;
    isEnded = true;
    repairs.endAll();
    undo.endAll();
    slots.clear();
    children.clear();
    onEnded();
  }

  const sender =
    ({ sessionId }: DebuggerTarget): DebuggerSend =>
    async (method, parameters = {}) => {
      // Checked at every send, because a consumer can keep its send function longer than the
      // connection lasts.
      if (isEnded || page.isDestroyed) throw new Error('halaman sudah ditutup');
      const answer = browser.send(method, parameters, sessionId ?? undefined);
      return within(sessionId === null ? COMMAND_LIMIT_MS : CHILD_LIMIT_MS, answer, method);
    };

  // Answers true at once when already connected, so each refresh and repair can call it first.
  // Only a new connection sets retries back to zero, which gives the next loss its full row of
  // delays.
  async function attach(): Promise<boolean> {
    if (isEnded || page.isDestroyed) return false;
    if (browser.isAttached) return true;
    try {
      await browser.attach(PROTOCOL_VERSION);
    } catch (err) {
      tell('warn', 'debugger tidak bisa dipasang ke view layanan', { err });
      return false;
    }
    retries = 0;
    // Not waited for, yet the command goes out before the consumers' own, since the send happens
    // within this call. A failure costs only the frames and workers, not the page.
    followChildrenOf(THE_PAGE).catch(() => {});
    // The page may have been destroyed while attaching was under way.
    return !isEnded;
  }

  const followChildrenOf = (target: DebuggerTarget) =>
    sender(target)('Target.setAutoAttach', FOLLOW_CHILDREN).catch((err: unknown) =>
      tell('debug', 'auto-attach target anak gagal', { target: target.type, err }),
    );

  // Turns a failure into false instead of throwing, so one consumer cannot stop the loops that
  // serve the others.
  async function apply({ name, consumer, log }: Slot, target: DebuggerTarget): Promise<boolean> {
    try {
      await consumer.apply(sender(target), target);
      return true;
    } catch (err) {
      if (isEnded) return false;
      const details = { consumer: name, target: target.type, err };
      tell('debug', 'pemakai debugger gagal menerapkan state', details, log);
      return false;
    }
  }

  const isCurrent = (slot: Slot) => slots.get(slot.name) === slot;

  // The answer speaks for the page alone: a frame or worker that fails is logged and does not make
  // it false. The children are copied first, as they may come and go during the waits.
  async function applyEverywhere(slot: Slot): Promise<boolean> {
    const isDone = await apply(slot, THE_PAGE);
    for (const child of [...children.values()]) if (isCurrent(slot)) await apply(slot, child);
    return isDone;
  }

  function refresh(slot: Slot): Promise<boolean> {
    if (!isCurrent(slot)) return Promise.resolve(false);
    // Calls made before the job starts share its promise. Three quick refreshes behind a running
    // job become one apply; a fourth, made once that apply is under way, queues another.
    slot.refreshing ??= enqueue(async () => {
      slot.refreshing = null; // what is asked for from now on may want a newer state
      // Asked again here, because the slot may have been released or replaced while the job stood
      // in the queue.
      return isCurrent(slot) && (await attach()) && applyEverywhere(slot);
    });
    return slot.refreshing;
  }

  async function release(slot: Slot): Promise<void> {
    if (!isCurrent(slot)) return;
    // Taken out before queueing, so refreshes and repairs already waiting skip this consumer.
    slots.delete(slot.name);
    await enqueue(async () => {
      if (isEnded) return;
      // Counted inside the job and not at the call: a consumer added in the meantime makes the
      // size 1, and the connection stays.
      if (slots.size === 0) {
        // Must come before detach. It removes the onDetached listener, so this wanted detach is
        // not taken for a loss and repaired.
        end();
        browser.detach(); // it also takes back all that was set
        return;
      }
      if (browser.isAttached) await clear(slot);
    });
  }

  async function clear({ name, consumer, log }: Slot) {
    for (const target of [THE_PAGE, ...children.values()]) {
      try {
        await consumer.clear?.(sender(target), target);
      } catch (err) {
        const details = { consumer: name, target: target.type, err };
        tell('debug', 'pemakai debugger gagal menghapus state', details, log);
      }
    }
  }

  // ------------------------------------------------------------------------------------------ lost and found again

  const repairAfter = (delayMs: number) => repairs.add(timers.after(delayMs, () => void enqueue(repair)));

  // Runs as a queued job, so it never overlaps a refresh or a release. When the connection still
  // stands, attach changes nothing and the consumers are just applied again.
  async function repair() {
    if (slots.size === 0) return;
    if (!(await attach())) {
      retry();
      return;
    }
    for (const slot of [...slots.values()]) if (isCurrent(slot)) await applyEverywhere(slot);
  }

  function retry() {
    // The developer tools may be why, and their end starts a repair.
    if (isEnded || page.hasOpenDeveloperTools) return;
    repairs.endAll();
    // The fourth failure in a row reads past the end of the list and gets undefined, which stops
    // the retries. A later refresh still tries to attach, and success starts the count anew.
    const delayMs = reattachDelaysMs[retries++];
    if (delayMs !== undefined) repairAfter(delayMs);
    else tell('warn', 'debugger view layanan terlepas; attach ulang dihentikan sampai setelan berubah', {});
  }

  function takeDetach(reason: string) {
    // The child sessions belonged to the lost connection. After a new attach the auto-attach
    // command reports the children again, under new sessions.
    children.clear();
    if (page.isDestroyed) return end();
    if (slots.size === 0) return;
    tell('info', 'debugger view layanan terlepas', { reason });
    retry();
  }

  // --------------------------------------------------------------------------------------------- frames and workers

  async function setUp(child: Child) {
    async function bringIn() {
      if (child.type === 'iframe') await followChildrenOf(child);
      for (const slot of [...slots.values()]) {
        // The child may have left, or its session id may have been given to a newer entry, while
        // an earlier consumer was at work.
        if (children.get(child.sessionId) !== child) return;
        if (isCurrent(slot)) await apply(slot, child);
      }
    }
    // One limit for all consumers together, and outside the job queue, so that a slow job for the
    // page does not hold up a paused child. Passing the limit stops only the waiting: consumers
    // still at work go on.
    await within(CHILD_LIMIT_MS, bringIn(), 'target anak').catch((err: unknown) =>
      tell('debug', 'terap ke target anak melewati batas; anak dilepas', { target: child.type, err }),
    );
    if (children.get(child.sessionId) !== child) return;
    // Sent also after a failure or a timeout, since the child would otherwise stay paused at its
    // start.
    await sender(child)('Runtime.runIfWaitingForDebugger').catch((err: unknown) =>
      tell('debug', 'target anak gagal dilanjutkan', { target: child.type, err }),
    );
  }

  function noteChild(method: string, parameters: unknown) {
    if (!isRecord(parameters) || typeof parameters['sessionId'] !== 'string') return;
    const { sessionId, targetInfo } = parameters;
    if (method === 'Target.detachedFromTarget') children.delete(sessionId);
    if (method !== 'Target.attachedToTarget') return;
    // A target that names no type is still set up, as "other"; it would stay paused if it were
    // dropped here.
    const type = isRecord(targetInfo) && typeof targetInfo['type'] === 'string' ? targetInfo['type'] : 'other';
    const child = { sessionId, type };
    children.set(sessionId, child);
    void setUp(child);
  }

  // Children are noted first, so the map is up to date when the consumers hear the event. The
  // target is the session the event came from: for an attached frame that is its parent, not the
  // new frame.
  function takeEvent(method: string, parameters: unknown, childSession?: string) {
    noteChild(method, parameters);
    const target = childSession ? (children.get(childSession) ?? { sessionId: childSession, type: 'other' }) : THE_PAGE;
    for (const { name, consumer, log } of [...slots.values()]) {
      try {
        consumer.onEvent?.(method, parameters, target);
      } catch (err) {
        tell('debug', 'pemakai debugger gagal menangani event', { consumer: name, err }, log);
      }
    }
  }

  undo.add(
    browser.onMessage(({ method, parameters, childSession }) => takeEvent(method, parameters, childSession)),
    browser.onDetached(({ reason }) => takeDetach(reason)),
    page.onDestroyed(end),
    page.onDeveloperToolsOpened(() => {
      repairs.endAll();
      // Both repairs run, at 1.5 and at 5 seconds, so that what the tools change after the first
      // is covered by the second.
      for (const delayMs of devToolsOpenReapplyMs) repairAfter(delayMs);
    }),
    page.onDeveloperToolsClosed(() => {
      repairs.endAll();
      repairAfter(devToolsSettleMs);
    }),
  );

  return Object.freeze({
    add(user: ConnectionUser): DebuggerLease {
      const slot: Slot = { ...user, refreshing: null };
      // A slot of the same name is replaced at once, and from then on the older lease fails the
      // isCurrent check.
      slots.set(user.name, slot);
      void refresh(slot);
      return Object.freeze({ refresh: () => refresh(slot), release: () => release(slot) });
    },
  });
}
