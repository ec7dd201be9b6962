// Watches the chat lists of services. It only ever reads: the user may be working in the page.
import { randomUUID } from 'node:crypto';
import type { Page } from '../../../../host/api';
import type {
  InboxGate,
  InboxObserver,
  InboxSink,
  InboxWatchHandle,
} from '../../../../shared/assistant/inbox-observation';
import type { ChatListReading } from '../../../../shared/assistant/page-operations';
import { attempt } from '../../../../shared/base/attempt';
import { createEndings } from '../../../../shared/base/endings';
import { errName } from '../../../../shared/base/error-name';
import type { Unsubscribe } from '../../../../shared/base/event';
import { isRecord } from '../../../../shared/base/identifiers';
import type { InboxDesktopReason } from '../../../../shared/online/hub-frames';
import type { ServiceInstance } from '../../../../shared/services/service';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ServiceRuntime } from '../../../services/registry/runtime';
import type { SendGuard } from '../../send-guard/contract';
import { DiagRecorder } from '../diag-recorder';
import { createPageDriver } from '../page-driver';
import type { ChatListPage } from './chat-list-page';
import { type InboxKeys, sessionInboxKeys } from './inbox-keys';
import { decidePageBlock, runtimeSignature } from './reading-gate';
import { ReadingJudge } from './reading-judge';
import { createReadingLoop, DEFAULT_INBOX_TIMING, type InboxTiming, type ReadingLoopDeps } from './reading-loop';
import { InboxRowTracker } from './row-tracker';

const PAGE_ROW_LIMIT = 120;
const STOP_TIMEOUT_MS = 2_000;

/** By the type of service; loaded before the first reading. */
export type ChatListTable = ReadonlyMap<string, () => Promise<ChatListPage>>;

export type InboxObserverDeps = {
  pages: ChatListTable;
  registry: { get(id: string): Pick<ServiceInstance, 'type' | 'enabled'> | undefined };
  runtime: Pick<ServiceRuntime, 'get' | 'onChange'>;
  views: { pageOf(id: string): Page | null | undefined; holdAwake(id: string, reason: string): Unsubscribe };
  notifications: { onNotification(listener: (notification: { serviceId: string }) => void): Unsubscribe };
  sendGuard: () => Pick<SendGuard, 'readsAllowed' | 'recordAutomation'>;
  now: () => number;
  timers: Timers;
  log: Logger;
  timing?: Partial<InboxTiming>;
  keys?: InboxKeys;
};

/** A service whose list may be read right now. */
type Readable = { type: string; loadKind: () => Promise<ChatListPage>; page: Page };
type Reading = { type: string; kind: ChatListPage; page: Page };

const callPage = ({ page, kind }: Reading, request: object, timeoutMs: number) =>
  createPageDriver(page).evaluate(kind.fn, { ...request, sel: kind.sel }, { timeoutMs });

export function createInboxObserver(deps: InboxObserverDeps): InboxObserver {
  const { pages, registry, runtime, views, notifications, sendGuard, now, timers, keys = sessionInboxKeys() } = deps;
  const timing = { ...DEFAULT_INBOX_TIMING, ...deps.timing };
  const log = deps.log.child('inbox');
  const quietLog = createQuietLog(log, timers.monotonicMs);

  /** Whatever cannot be found out counts as forbidden. */
  function openGate(id: string, gate?: InboxGate): Readable | InboxDesktopReason {
    let whenFailing: InboxDesktopReason = 'permission';
    try {
      const service = registry.get(id);
      if (!service?.enabled) return 'permission';
      const loadKind = pages.get(service.type);
      if (!loadKind) return 'unsupported';
      const [state, page, refusal] = [runtime.get(id), views.pageOf(id), gate?.()];
      if (refusal) return refusal;
      whenFailing = 'reads_disabled';
      if (!sendGuard().readsAllowed(id)) return 'reads_disabled';
      const isLive = !!page && !page.isDestroyed && !page.isCrashed;
      return decidePageBlock(state, isLive) ?? { type: service.type, loadKind, page: page! };
    } catch {
      return whenFailing;
    }
  }

  function reportHealth(id: string, { type, kind }: Reading, ok: boolean, matched?: ChatListReading['idx']) {
    const diag = new DiagRecorder(kind.sel.version, 'unread_list');
    diag.match(matched);
    sendGuard().recordAutomation(id, { serviceType: type, ok, code: ok ? null : 'failed', diag: diag.toDiag() });
  }

  function start(account: string, sink: InboxSink, { gate }: { gate?: InboxGate } = {}): InboxWatchHandle {
    const token = `${account}#${randomUUID()}`; // names this run's waiting calls in the page
    const tracker = new InboxRowTracker(account, keys);
    const endings = createEndings();
    let isRunning = true;
    let lastRead: Reading | null = null;
    let signature = runtimeSignature(runtime.get(account));

    const tryTo = (work: () => void, failure: string) =>
      attempt(work, (error) => quietLog.warn(`${failure}:${account}`, failure, { account, error: errName(error) }));

    const judge = new ReadingJudge({
      account,
      tracker,
      sink(observation) {
        if (observation.state === 'ok') loop.hurry();
        tryTo(() => sink(observation), 'sink kotak masuk melempar galat');
      },
      reportHealth: (isOk, matched) =>
        tryTo(() => lastRead && reportHealth(account, lastRead, isOk, matched), 'kesehatan otomasi gagal dicatat'),
      timing,
      now,
      timers,
      log,
    });

    function passGate(): Readable | null {
      const verdict = openGate(account, gate);
      if (typeof verdict !== 'string') return verdict;
      judge.unavailable(verdict);
      return null;
    }

    const read: ReadingLoopDeps['read'] = async (wait) => {
      const readable = passGate();
      if (!readable) return 'closed';
      const { gen } = judge;
      const request = {
        op: 'chatList',
        limit: PAGE_ROW_LIMIT,
        wait: wait && { ...wait, gen, isKnown: judge.isFresh, token },
      };
      try {
        const { type, loadKind, page } = readable;
        const reading: Reading = { type, kind: await loadKind(), page };
        if (!isRunning) return 'moved';
        lastRead = reading;
        const answer = await callPage(reading, request, (wait?.ms ?? 0) + timing.evalGraceMs);
        if (!isRunning || (isRecord(answer) && answer.stopped === true)) return 'moved';
        // The gate may have closed while the call was waiting.
        if (passGate()) judge.take(answer, (list) => reading.kind.summarize(list, reading));
        return judge.gen === gen ? 'quiet' : 'moved';
      } catch (error) {
        if (isRunning) judge.failed(errName(error));
        return 'failed';
      }
    };
    const loop = createReadingLoop({ read, timing, timers });

    function followRuntime() {
      const before = signature;
      signature = runtimeSignature(runtime.get(account));
      if (signature !== before) loop.kick();
    }

    tryTo(() => endings.add(views.holdAwake(account, 'inbox')), 'holdAwake gagal; hibernasi otomatis tetap berjalan');
    endings.add(
      runtime.onChange(followRuntime),
      notifications.onNotification(({ serviceId }) => serviceId === account && loop.kick()),
    );
    log.debug('pengamat kotak masuk mulai', { account });
    loop.kick();

    return Object.freeze({
      requestSnapshot() {
        tracker.requestSnapshot();
        loop.kick();
      },
      recheck: loop.kick,
      stop() {
        if (!isRunning) return;
        isRunning = false;
        loop.stop();
        endings.endAll();
        // A page that cannot be told is gone, or lets its watch lapse by itself.
        if (lastRead) callPage(lastRead, { op: 'chatListStop', token }, STOP_TIMEOUT_MS).catch(() => {});
        log.debug('pengamat kotak masuk berhenti', { account });
      },
    });
  }

  return Object.freeze({ supports: (id: string) => pages.has(registry.get(id)?.type ?? ''), start });
}
