// Brings the engine of an account up, and up again when it dies. After six failures in a row it waits for the user.
import { attemptAsync } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import type { HvChatDisabledReason } from '../../../../shared/chat/hvchat-state';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { ChatEndpoint, EngineExit, EngineFactory, EngineHandlers, EngineHost } from '../../engine/contract';
import { NO_WAY } from '../../engine/engine-proxy';
import type { StartGate } from '../contract';
import type { DbKey } from '../data/db-key';
import type { SlotState } from '../slot/slot-state';
import type { AccountCore } from './account-core';
import type { SystemProxy } from './system-proxy';

const RESTART_BASE_MS = 1_000;
const RESTART_MAX_MS = 60_000;
/**
 * Added after the cap, so the longest wait is about 75 s. Three failures with a random value of
 * 0.5 give 1000 * 4 * 1.125 = 4500 ms.
 */
const RESTART_JITTER = 0.25;
/**
 * The first five failures lead to restarts after at least 1, 2, 4, 8 and 16 s; the sixth disables
 * the chat. The cap of 60 s therefore matters only to callers that count further, such as
 * chat-identity.ts.
 */
const ENGINE_FAILURES_MAX = 6;
const ENGINE_HEALTHY_MS = 60_000;

/** Doubles with each failure, and is lengthened by chance so that many computers do not come back together. */
export const decideRestartDelay = (failures: number, random: () => number) =>
  Math.round(Math.min(RESTART_MAX_MS, RESTART_BASE_MS * 2 ** (failures - 1)) * (1 + random() * RESTART_JITTER));

export type EngineRun = ReturnType<typeof createEngineRun>;
export type EngineRunDeps = Pick<EngineHandlers, 'onEvent' | 'onTokenGet'> & {
  core: AccountCore;
  state: Pick<SlotState, 'read' | 'patch' | 'raiseEpoch'>;
  engineFactory: EngineFactory;
  endpoint: ChatEndpoint;
  dbPath: string;
  clientVersion: string;
  readProxy: SystemProxy;
  loadKey: () => DbKey;
  /** Null: it has said why, or tries again by itself. */
  ensureChatId: () => Promise<string | null>;
  /**
   * Undefined means that engines come up without waiting for a turn.
   */
  startGate: StartGate | undefined;
  isStarted: () => boolean;
  /** Every engine, also one that is being stopped. */
  engines: Set<EngineHost>;
  /** An engine begins without what its forerunner knew. */
  onFresh: () => void;
  onReady: (host: EngineHost, status: EngineResult<'status.read'>) => Promise<void>;
  onUnavailable: () => void;
  onDisabled: () => void;
  timers: Timers;
  random: () => number;
  log: Logger;
};

/**
 * start() lets one run() go at a time. That reads the proxy and the key and calls bringUp(), which
 * gets the chat id, waits at the gate, spawns the engine, opens its database and shows the result.
 * Whatever ends without an engine and without a stated reason arrives at fail(), which sets the
 * next restart or disables the chat. Since the core can be halted during any wait, isHalted() is
 * asked again after the waits.
 */
export function createEngineRun(deps: EngineRunDeps) {
  const { core, state, endpoint, readProxy, ensureChatId, startGate, isStarted, engines, timers, random, log } = deps;
  const restartTimer = createTimerSlot(timers);
  const healthyTimer = createTimerSlot(timers);
  // Goes back to 0 only after an engine has run for a minute, or through startAfresh().
  let failures = 0;
  /** What the latest engine has died of, in its own words. */
  let lastFatal = '';
  /** Another one for each engine, and after each stop: an exit that we asked for is no failure. */
  let currentRun = 0;
  // Not null while a bring-up is under way. It keeps start() from beginning a second one and gives
  // settle() something to wait for.
  let bringing: Promise<void> | null = null;
  let gateWait: AbortController | null = null;
  let lastProxy: string | null = NO_WAY; // until the system has said

  function disable(reason: HvChatDisabledReason) {
    // A pending restart would otherwise wake a chat that has just been disabled.
    restartTimer.cancel();
    deps.onDisabled();
    const idle = { connection: 'offline', retryInMs: null, link: null } as const;
    state.patch({ phase: 'disabled', reason, ...idle });
  }

  function restartIn(delayMs: number) {
    restartTimer.set(delayMs, () => {
      if (!core.isCancelled) start();
    });
  }

  function fail() {
    if (core.isCancelled || !isStarted()) return;
    failures++;
    if (failures >= ENGINE_FAILURES_MAX) {
      log.warn('engine HV Chat berulang kali gagal; menunggu pengguna', { failures });
      // Only the last engine's own word decides here: spawn() clears it for each new engine, so an
      // earlier report of a damaged store does not count.
      disable(lastFatal === 'store_damaged' ? 'db_rejected' : 'engine_failed');
      return;
    }
    state.patch({ phase: 'starting', reason: null, connection: 'offline', retryInMs: null, link: null });
    restartIn(decideRestartDelay(failures, random));
  }

  async function stopEngine() {
    const { host } = core;
    if (!host) return;
    // Raised before the stop, so that takeExit() sees a foreign run number and ignores the exit.
    // The host is also cleared before the wait, and core.ask answers UNAVAILABLE from then on.
    currentRun++;
    core.host = null;
    healthyTimer.cancel();
    await host.stop();
  }

  function takeExit(run: number, { cause, exitCode, signal }: EngineExit) {
    // The exit of an engine that was stopped or replaced must not clear the host of its successor.
    if (run !== currentRun) return;
    core.host = null;
    healthyTimer.cancel();
    if (core.isCancelled || !isStarted()) return;
    log.warn('engine HV Chat berhenti', { cause, exitCode, signal });
    // While it is brought up, its failed call tells the same.
    if (!bringing && !core.isEnded && state.read().phase !== 'disabled') fail();
  }

  async function spawn(): Promise<EngineHost | null> {
    const run = ++currentRun;
    lastFatal = '';
    let spawned: EngineHost | null = null;
    const started = await deps.engineFactory({
      onEvent: (event) => {
        // Late events of an engine that is no longer the current one are dropped, as they could
        // overwrite the state of the next.
        if (!core.isCancelled && run === currentRun) deps.onEvent(event);
      },
      onTokenGet: deps.onTokenGet,
      onExit(exit) {
        if (spawned) engines.delete(spawned);
        takeExit(run, exit);
      },
      mayStart: () => !core.isHalted(),
    });
    if (started.ok) {
      spawned = started.host;
      engines.add(spawned);
      core.host = spawned;
      return spawned;
    }
    if (core.isHalted()) return null;
    // A failed integrity check disables at once, with no retry. 'unavailable' is left to the
    // caller, and the rest counts as a failure.
    if (started.reason === 'integrity') disable('integrity');
    else if (started.reason === 'unavailable') deps.onUnavailable();
    else fail();
    return null;
  }

  /** False when the engine cannot be used; then it has been stopped. */
  async function open(host: EngineHost, key: Buffer, chatId: string) {
    const opened = await host.call('init', {
      db_path: deps.dbPath,
      db_key_hex: key.toString('hex'),
      account_id: chatId,
      endpoint: { url: endpoint.url, pins: [...endpoint.pins], ...(lastProxy !== null && { proxy: lastProxy }) },
      client_version: deps.clientVersion,
    });
    if (core.isHalted()) return null;
    // A database without an identity yet counts as a match, because chatId is then compared with
    // itself. Only an identity with another id leads to 'wrong_account'.
    if (opened.ok && (opened.value.identity?.account_id ?? chatId) === chatId) return opened.value;
    // Two errors disable the chat, as a restart would meet them again. Others are only logged;
    // bringUp() then stops the engine, and run() counts the failure.
    const error = opened.ok ? 'identity_mismatch' : opened.error;
    if (error === 'db_key_rejected') disable('db_rejected');
    else if (error === 'identity_mismatch') disable('wrong_account');
    else log.warn('init engine HV Chat gagal', { error });
    return null;
  }

  function showReady({ engine_version, identity }: EngineResult<'init'>, status: EngineResult<'status.read'>) {
    // An engine that dies within the minute keeps the count, so one that comes up and crashes
    // again and again still reaches the limit.
    healthyTimer.set(ENGINE_HEALTHY_MS, () => {
      failures = 0;
    });
    state.raiseEpoch();
    log.info('engine HV Chat siap', { engine: /^[\w.+-]{1,64}$/.test(engine_version) ? engine_version : 'lain' });
    state.patch({
      phase: core.isEnded ? 'ended' : status.enrolled ? 'ready' : 'needs_enroll',
      reason: null,
      connection: status.connected ? 'connected' : status.connecting ? 'connecting' : 'offline',
      outbox: status.outbox,
      deviceId: identity?.device_id ?? null,
      holdsAik: status.enrolled ? status.holds_aik : null,
    });
  }

  async function bringUp(key: Buffer, release: { gate: () => void }) {
    const chatId = await ensureChatId();
    if (chatId === null || core.isHalted()) return;
    state.patch({ accountId: chatId });
    if (startGate) {
      gateWait = new AbortController();
      // The release goes into the shared object, so run() can give the turn back even when
      // something below throws.
      release.gate = await startGate.acquire({ signal: gateWait.signal });
      gateWait = null;
      if (core.isHalted()) return;
    }
    const host = await spawn();
    if (!host) return;
    const opened = core.isHalted() ? null : await open(host, key, chatId);
    const status = opened && (await host.call('status.read', {}));
    if (!opened || !status?.ok || core.isHalted()) {
      // If the engine has died by itself or another has taken its place, there is nothing of ours
      // left to stop.
      if (core.host === host) await stopEngine();
      return;
    }
    showReady(opened, status.value);
    // The turn is given back before onReady, so others need not wait for that too. run() calls the
    // same function again in its finally, so it must bear a second call.
    release.gate();
    await deps.onReady(host, status.value);
  }

  async function run() {
    core.isEnded = false;
    deps.onFresh();
    const fresh = { connection: 'offline', retryInMs: null, sessionEnded: null, link: null } as const;
    state.patch({ phase: 'starting', reason: null, accountId: core.chatId, ...fresh });
    const proxy = await readProxy();
    if (core.isHalted()) return;
    // Undefined means that the system gave no answer; the last known proxy then stays in use.
    if (proxy !== undefined) lastProxy = proxy;
    const dbKey = deps.loadKey();
    if (dbKey.kind !== 'ok') {
      // The kind of a failed key load is itself the reason that is shown.
      disable(dbKey.kind);
      return;
    }
    const release = { gate: () => {} };
    try {
      await bringUp(dbKey.key, release);
    } finally {
      release.gate();
      // Overwritten however the bring-up ended. loadKey must therefore give a buffer that nothing
      // else relies on.
      dbKey.key.fill(0);
    }
    // It has ended without an engine, and nobody has said what follows.
    const isSettled = core.host || core.isEnded || state.read().phase === 'disabled' || restartTimer.isSet();
    // An engine that died during the bring-up is counted here, once, because takeExit() leaves it
    // out while bringing is set.
    if (!core.isHalted() && !isSettled) fail();
  }

  function start() {
    if (core.isHalted() || bringing) return;
    restartTimer.cancel();
    const running = attemptAsync(run, (error) => {
      log.warn('HV Chat gagal dihidupkan', { err: errName(error) });
      fail();
    }).finally(() => {
      bringing = null;
    });
    // The finally callback runs in a later microtask at the earliest, so this assignment cannot
    // overwrite its null.
    bringing = running;
  }

  async function settle() {
    // First the wait at the gate is ended, then the engine is stopped, and only then is the
    // bring-up awaited. settle() does not itself prevent a later start(): the core must be paused,
    // halted or cancelled beforehand.
    gateWait?.abort();
    await stopEngine();
    await bringing;
    await stopEngine(); // one that came up meanwhile
  }

  return Object.freeze({
    start,
    /** After a look by the user, or a new login: earlier failures no longer count. */
    async startAfresh() {
      await stopEngine();
      failures = 0;
      start();
    },
    isBringing: () => bringing !== null,
    // Resolves at once when nothing is being brought up.
    whenBrought: async () => bringing,
    isRestartPending: restartTimer.isSet,
    cancelRestart: restartTimer.cancel,
    noteFatal(given: string) {
      lastFatal = given;
    },
    restartIn,
    disable,
    stopEngine,
    /** A wait for others to come up ends now: whoever stops us must not wait for them. */
    abortWait: () => gateWait?.abort(),
    /** No engine runs afterwards, and none comes. */
    settle,
    stopTimers() {
      restartTimer.cancel();
      healthyTimer.cancel();
    },
    async refreshProxy() {
      // Taken before the wait, so runs(host) can tell whether the same engine is still there. One
      // started meanwhile has got its proxy from its own run().
      const { host } = core;
      const proxy = await readProxy();
      if (!host || proxy === undefined || proxy === lastProxy || !core.runs(host)) return;
      lastProxy = proxy;
      await core.ask('network.setProxy', { proxy });
    },
  });
}
