// Streams live chat lists to the hub for as long as it holds a lease on them. A lease never outlives its link.
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { INBOX_LIMITS } from '../../../../shared/online/hub-frames';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { CancelTimer } from '../../../base/timing/timers';
import { createDevicePace } from './device-pace';
import type { InboxAckFrame, InboxWatchFrame } from './inbox-frames';
import type { InboxLimits } from './inbox-sender';
import { InboxStream, type InboxStreamDeps } from './inbox-stream';

const MAX_LEASE_MS = 130_000;
const MAX_FLOOD = 1_000;

export type InboxWatchDeps = Pick<
  InboxStreamDeps,
  'log' | 'send' | 'observer' | 'gate' | 'timers' | 'toHub' | 'newEpoch'
> & {
  /** Whether the hub may hear of this service at all. */
  known(account: string): boolean;
  hubNow(): number;
  now?: () => number;
  limits?: Partial<InboxLimits>;
};

export class InboxWatchManager {
  readonly #deps: InboxWatchDeps;
  readonly #streams = new Map<string, InboxStream>();
  /** What all streams share. */
  readonly #shared: InboxStreamDeps;
  readonly #sentCounts = { framesSent: 0, snapshotsSent: 0 };
  #isEnabled = false;
  #lease: { until: number; cancel: CancelTimer } | null = null;

  constructor(deps: InboxWatchDeps) {
    const { log, timers, observer, gate, toHub, newEpoch, now = Date.now } = deps;
    const limits = { ...INBOX_LIMITS, ...deps.limits };
    const guarded = (what: string, work: () => void) =>
      attempt(work, (error) =>
        log.error('kesalahan tak terduga di pengelola kotak masuk', { what, error: errName(error) }),
      );
    this.#deps = deps;
    this.#shared = {
      log,
      observer,
      gate,
      toHub,
      newEpoch,
      now,
      limits,
      guarded,
      quietLog: createQuietLog(log, timers.monotonicMs),
      pace: createDevicePace(limits.maxFramesPerSecPerDevice),
      timers: { ...timers, after: (delayMs, run) => timers.after(delayMs, () => guarded('timer', run)) },
      send: (frame) => {
        if (!deps.send(frame)) return false;
        this.#sentCounts.framesSent++;
        if (frame.kind === 'snapshot') this.#sentCounts.snapshotsSent++;
        return true;
      },
    };
  }

  connected(enabled: boolean): void {
    this.#changeLink('hello', enabled);
  }

  disconnected(): void {
    this.#changeLink('disconnected', false);
  }

  isEnabled(): boolean {
    return this.#isEnabled;
  }

  handleWatch({ watch, until }: InboxWatchFrame): void {
    const { quietLog, limits } = this.#shared;
    if (!this.#isEnabled) {
      quietLog.warn('watch', 'inbox_watch tanpa fitur inbox di koneksi ini diabaikan');
      return;
    }
    const leaseMs = Math.min(MAX_LEASE_MS, Date.parse(until) + limits.untilGraceMs - this.#deps.hubNow());
    const wanted = (leaseMs > 0 ? watch : []).filter(({ account }) => {
      const isKnown = this.#isKnown(account);
      if (!isKnown) quietLog.debug('unknown', 'inbox_watch: akun tidak dikenal diabaikan', { account });
      return isKnown;
    });
    this.#end('unwatched', (watched) => !wanted.some(({ account }) => account === watched));
    this.#clearLease();
    if (wanted.length === 0) {
      quietLog.info('lease', 'lease kotak masuk berakhir', { reason: leaseMs > 0 ? 'watch_kosong' : 'until_lewat' });
      return;
    }

    this.#armLease(leaseMs);
    for (const { account, snapshot } of wanted) {
      const stream = this.#streams.get(account);
      if (!stream) this.#start(account);
      stream?.recheck();
      if (snapshot) stream?.requestSnapshot();
    }
    quietLog.debug('applied', 'inbox_watch diterapkan', { accounts: wanted.length, leaseMs: Math.round(leaseMs) });
  }

  handleAck(ack: InboxAckFrame): void {
    const { account, status } = ack;
    const stream = this.#streams.get(account);
    if (!stream)
      this.#shared.quietLog.debug('unwatched', 'inbox_ack untuk akun yang tidak diamati diabaikan', {
        account,
        status,
      });
    else if (!stream.handleAck(ack)) this.#end('no_watch', (watched) => watched === account);
  }

  /** Something that the gates depend on has changed. */
  recheck(): void {
    this.#end('removed', (account) => !this.#isKnown(account));
    for (const [account, stream] of this.#streams) {
      attempt(
        () => stream.recheck(),
        (error) =>
          this.#shared.log.warn('pemeriksaan ulang gerbang kotak masuk gagal', { account, error: errName(error) }),
      );
    }
  }

  stats() {
    const watching = [...this.#streams.keys()].sort();
    const holds = watching.map((account) => [account, this.#streams.get(account)!.heldFor] as const);
    return {
      enabled: this.#isEnabled,
      watching,
      observing: holds.filter(([, reason]) => !reason).map(([account]) => account),
      gated: Object.fromEntries(holds.filter(([, reason]) => reason)),
      ...this.#sentCounts,
      leaseLeftMs: this.#lease && Math.max(0, this.#lease.until - this.#shared.timers.monotonicMs()),
    };
  }

  /** Sends empty deltas as fast as it can, to try the hub's limit. Answers how many went out. */
  floodForTest(account: string, count: number): number {
    const stream = this.#streams.get(account);
    let sent = 0;
    while (sent < Math.min(count, MAX_FLOOD) && stream?.sendEmptyDelta()) sent++;
    return sent;
  }

  #changeLink(reason: string, isEnabled: boolean) {
    this.#end(reason);
    this.#clearLease();
    this.#shared.pace = createDevicePace(this.#shared.limits.maxFramesPerSecPerDevice);
    this.#isEnabled = isEnabled;
  }

  #isKnown(account: string) {
    return attempt(
      () => this.#deps.known(account),
      () => false,
    );
  }

  #start(account: string) {
    const stream = new InboxStream(account, this.#shared);
    this.#streams.set(account, stream);
    stream.start();
  }

  #end(reason: string, isMeant: (account: string) => boolean = () => true) {
    for (const [account, stream] of this.#streams) {
      if (!isMeant(account)) continue;
      this.#streams.delete(account);
      stream.stop(reason);
    }
  }

  #armLease(leaseMs: number) {
    const { timers, log } = this.#shared;
    const cancel = timers.after(Math.ceil(leaseMs), () => {
      this.#lease = null;
      const count = this.#streams.size;
      if (count > 0) log.info('lease kotak masuk habis tanpa diperpanjang; pengamat dihentikan', { count });
      this.#end('lease_expired');
    });
    this.#lease = { until: timers.monotonicMs() + leaseMs, cancel };
  }

  #clearLease() {
    this.#lease?.cancel();
    this.#lease = null;
  }
}
