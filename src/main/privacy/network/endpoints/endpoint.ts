// One profile's endpoint while its settings stay the same: started for its first holder, stopped some time after the
// last has left, and started again when its tunnel program dies.
import type { Unsubscribe } from '../../../../shared/base/event';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import { stepAt } from '../../../base/timing/retry-steps';
import { createTimerSlot, type TimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { networkErrorOf, sidecarFailure } from '../errors/classify-errors';
import { EndpointStartError, type NetworkError, networkError, UNKNOWN } from '../errors/network-error';
import { type ActiveEndpoint, type EndpointSpec, localEndpoint } from './endpoint-spec';
import type { SidecarEvent, SidecarHandle, TunnelStatus } from './sidecar';

export type EndpointState = 'idle' | 'starting' | 'ready' | 'error';
export type EndpointInfo = {
  readonly state: EndpointState;
  readonly error: NetworkError | null;
  readonly holders: readonly string[];
  readonly tunnel: TunnelStatus | null;
};
export type EndpointChange = {
  readonly profileId: string;
  readonly active: ActiveEndpoint | null;
  /** "restarted" is the first start after either of the others, or after new settings. */
  readonly reason: 'stopped' | 'crashed' | 'restarted';
};
export type EndpointStarters = { sidecar(config: string): Promise<SidecarHandle> };
export type EndpointDeps = {
  starters: EndpointStarters;
  /** So long a tunnel outlives its last holder. */
  idleMs: number;
  restartDelaysMs: readonly number[];
  timers: Timers;
  log: Logger;
  quietLog: QuietLog;
  onChange(change: EndpointChange): void;
  /** Something of its `info` is new. */
  onState(profileId: string): void;
};

/**
 * A tunnel that ran this long before it died has its earlier crashes forgiven.
 */
const ENDPOINT_STABLE_MS = 60_000;
const CRASH_LIMIT = 5;
const CRASH_WINDOW_MS = 600_000;
const UNSTABLE = networkError('tunnel', 'net.tunnelUnstable');

/**
 * `#starting` holds the one start under way, `#active` its result, and `#sidecar` the process
 * behind it. The holders decide whether a tunnel may stop or come back. Once `#isDead` is set, the
 * object is finished and the manager has to build another.
 */
export class Endpoint {
  readonly #profileId: string;
  readonly #spec: EndpointSpec;
  readonly #deps: EndpointDeps;
  readonly #holders: Set<string>;
  readonly #idleTimer: TimerSlot;
  readonly #restartTimer: TimerSlot;

  #state: EndpointState = 'idle';
  #error: NetworkError | null = null;
  #active: ActiveEndpoint | null = null;
  #starting: Promise<ActiveEndpoint> | null = null;
  #sidecar: { handle: SidecarHandle; unsubscribe: Unsubscribe } | null = null;
  #tunnel: TunnelStatus | null = null;
  /**
   * The last handshake known when a handshake error came; a later one is needed to end that error.
   */
  #handshakeAtError: string | null = null;
  /** Sessions may still wait for an earlier start's successor. */
  #needsNotify: boolean;
  #readyAt = 0;
  #crashTimes: number[] = [];
  #restartAttempt = 0;
  #isHalted = false;
  #isDead = false;

  /** It takes over the holders of the one that it replaces. */
  constructor(profileId: string, spec: EndpointSpec, deps: EndpointDeps, replaced?: Endpoint) {
    this.#profileId = profileId;
    this.#spec = spec;
    this.#deps = deps;
    // A copy, so that releases on either endpoint leave the other's holders alone.
    this.#holders = new Set(replaced ? replaced.#holders : []);
    // Sessions pointed at the old endpoint must hear of the new one. If the old one was itself
    // still owing that news, the debt passes on.
    this.#needsNotify = replaced !== undefined && (replaced.#active !== null || replaced.#needsNotify);
    this.#idleTimer = createTimerSlot(deps.timers);
    this.#restartTimer = createTimerSlot(deps.timers);
  }

  get active(): ActiveEndpoint | null {
    return this.#active;
  }

  info(): EndpointInfo {
    return { state: this.#state, error: this.#error, holders: [...this.#holders], tunnel: this.#tunnel };
  }

  async acquire(holder: string): Promise<ActiveEndpoint> {
    if (this.#isDead) throw new EndpointStartError(UNKNOWN);
    if (this.#isHalted) throw new EndpointStartError(UNSTABLE);
    // Holders are a set: one that acquires twice is gone after a single release. It is added
    // before the start so that the endpoint counts as wanted meanwhile.
    this.#holders.add(holder);
    this.#deps.onState(this.#profileId);
    this.#idleTimer.cancel();
    try {
      // In this order: the active endpoint, the start under way, a new start. Simultaneous callers
      // thus share one tunnel.
      return this.#active ?? (await (this.#starting ?? this.#start()));
    } catch (error) {
      this.release(holder);
      throw error;
    }
  }

  release(holder: string): void {
    if (!this.#holders.delete(holder)) return;
    this.#deps.onState(this.#profileId);
    if (this.#holders.size > 0 || this.#isDead) return;
    // A tunnel is kept for the idle time, since starting one is slow; `acquire` cancels the timer.
    // A direct proxy has no process and is dropped at once.
    if (this.#spec.kind === 'sidecar') this.#idleTimer.set(this.#deps.idleMs, () => this.#stopIdle());
    else {
      this.#active = null;
      this.#setState('idle');
    }
  }

  /** Forgets the crashes; starts nothing. */
  resume(): void {
    this.#isHalted = false;
    this.#crashTimes = [];
    this.#restartAttempt = 0;
  }

  /** For good. A start that is under way stops what it has started by itself; `whenSettled` waits for that. */
  kill(): Promise<void> {
    // The mark comes first, because a start still under way checks it when its tunnel is up.
    this.#isDead = true;
    this.#idleTimer.cancel();
    this.#restartTimer.cancel();
    return this.#stopProcesses();
  }

  async whenSettled(): Promise<void> {
    // Its failure is of no interest here and has already gone to those who called `acquire`.
    await this.#starting?.catch(() => {});
  }

  #setState(state: EndpointState, error: NetworkError | null = null) {
    this.#state = state;
    // Leaving out `error` clears the old one.
    this.#error = error;
    this.#deps.onState(this.#profileId);
  }

  #tell(reason: EndpointChange['reason']) {
    this.#deps.onChange({ profileId: this.#profileId, active: this.#active, reason });
  }

  #start(): Promise<ActiveEndpoint> {
    this.#starting = this.#open()
      .then(async (active) => {
        // The endpoint may have been killed while its tunnel was starting. `#open` has stored the
        // handle by then, so the tunnel can still be stopped here.
        if (!this.#isDead) return this.#takeStarted(active);
        await this.#stopProcesses();
        throw new EndpointStartError(UNKNOWN);
      })
      .catch((thrown) => {
        const error = networkErrorOf(thrown);
        // Cleared so that the next `acquire` or restart begins anew instead of getting the same
        // failed promise.
        this.#starting = null;
        if (!this.#isDead) this.#setState('error', error);
        throw new EndpointStartError(error);
      });
    // Runs before the callbacks above, which wait for a later microtask, so "starting" can't
    // overwrite "ready". The old error stays visible until the start has ended.
    this.#setState('starting', this.#error);
    return this.#starting;
  }

  async #open(): Promise<ActiveEndpoint> {
    const spec = this.#spec;
    if (spec.kind === 'direct') return { proxy: spec.proxy, auth: spec.auth, local: false, bypass: spec.bypass };
    const handle = await this.#deps.starters.sidecar(spec.config);
    this.#sidecar = { handle, unsubscribe: handle.onEvent((event) => this.#takeEvent(event)) };
    this.#tunnel = handle.status();
    return localEndpoint(handle, spec.bypass);
  }

  #takeStarted(active: ActiveEndpoint): ActiveEndpoint {
    // Read before it is reset below. The endpoint is stored and ready before the news goes out, so
    // listeners already find it in place.
    const needsNotify = this.#needsNotify;
    this.#starting = null;
    this.#active = active;
    this.#readyAt = this.#deps.timers.monotonicMs();
    this.#needsNotify = false;
    this.#setState('ready');
    if (needsNotify) this.#tell('restarted');
    return active;
  }

  #takeEvent(event: SidecarEvent): void {
    if (event.type === 'exit') this.#takeCrash();
    else if (event.type === 'error') {
      const { code } = event;
      if (code === 'handshake') this.#handshakeAtError = this.#tunnel?.handshakeAt ?? null;
      // Just the state changes: the tunnel keeps running and `#active` stays, so `acquire` still
      // hands it out.
      this.#setState('error', sidecarFailure(code === 'config' || code === 'handshake' ? code : 'internal'));
    } else {
      this.#tunnel = event.status;
      // With no handshake known before, the empty string stands in and any handshake counts as
      // new.
      const hasNewHandshake = (event.status.handshakeAt ?? '') > (this.#handshakeAtError ?? ''); // ISO times sort
      if (this.#error?.key === 'net.tunnelHandshake' && hasNewHandshake) this.#setState('ready');
      else this.#deps.onState(this.#profileId);
    }
  }

  #takeCrash() {
    const { timers, log, quietLog } = this.#deps;
    const now = timers.monotonicMs();
    // Runs up to its first wait at once, so `#active` is already null when "crashed" is announced
    // below. It catches a failed stop itself, so nobody has to wait for it.
    void this.#stopProcesses();
    if (now - this.#readyAt >= ENDPOINT_STABLE_MS) this.resume();
    // Crashes older than the window drop out before the count: one at 0 no longer counts at
    // 600,000.
    this.#crashTimes = [...this.#crashTimes.filter((at) => now - at < CRASH_WINDOW_MS), now];
    this.#needsNotify = true;
    this.#isHalted = this.#crashTimes.length >= CRASH_LIMIT;

    const details = { profileId: this.#profileId, crashes: this.#crashTimes.length };
    if (this.#isHalted) log.warn('sidecar WireGuard mati berulang kali; mulai ulang otomatis dihentikan', details);
    else quietLog.warn(this.#profileId, 'sidecar WireGuard berhenti tiba-tiba', details);
    this.#setState('error', this.#isHalted ? UNSTABLE : networkError('tunnel', 'net.tunnelCrashed'));
    this.#tell('crashed');
    // Without holders nothing is restarted; the next `acquire` starts it.
    if (!this.#isHalted && this.#holders.size > 0) this.#restartLater();
  }

  #restartLater() {
    if (this.#isDead || this.#restartTimer.isSet()) return;
    // The attempt is counted when the timer is set, so failed restarts lengthen the delay just as
    // crashes do: 1,000 ms, then 2,000, then 5,000.
    this.#restartTimer.set(stepAt(this.#deps.restartDelaysMs, this.#restartAttempt++), async () => {
      // Things may have changed during the delay: the holders may have left, or an `acquire` may
      // have started the tunnel already.
      if (this.#isHalted || this.#holders.size === 0 || this.#active || this.#starting) return;
      try {
        await this.#start();
        this.#deps.log.info('endpoint profil dimulai ulang', { profileId: this.#profileId });
      } catch (thrown) {
        const { code, key } = networkErrorOf(thrown);
        if (code !== 'config' && key !== 'net.tunnelMissing') this.#restartLater(); // waiting mends neither
      }
    });
  }

  async #stopIdle() {
    this.#restartTimer.cancel();
    // Read before `#stopProcesses` clears it. A tunnel that was already down has been announced as
    // crashed, so no "stopped" follows.
    const wasActive = this.#active !== null;
    const stopped = this.#stopProcesses();
    this.#needsNotify ||= wasActive;
    // Sent before the wait, so that sessions let go without waiting for the process to end.
    if (wasActive) this.#tell('stopped');
    await stopped;
    // Somebody may have acquired the endpoint during the wait; its new state must then stand.
    if (this.#holders.size === 0 && !this.#isDead && !this.#starting && !this.#active) this.#setState('idle');
  }

  async #stopProcesses(): Promise<void> {
    const sidecar = this.#sidecar;
    // Unsubscribed first, so that the exit caused by this stop is not taken for a crash. The
    // fields are cleared before the wait, so a second call finds nothing left to stop.
    sidecar?.unsubscribe();
    this.#sidecar = null;
    this.#active = null;
    this.#tunnel = null;
    await sidecar?.handle.stop().catch((err) => this.#deps.log.warn('sidecar gagal dihentikan', { err }));
  }
}
