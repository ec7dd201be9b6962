// Keeps the filter engines in memory while some service needs them, and for two minutes more.
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { BundleLoad, Engines } from './load-bundle';
import { type BundleManifest, type BundleRefusal, probeBundle, refuse } from './probe-bundle';

const UNLOAD_AFTER_MS = 120_000;

export type EngineKeeperDeps = {
  /** Of the bundle. */
  dir: string;
  isNeeded: () => boolean;
  /** Null: it cannot be used, and that stays so until the next start. */
  onBundle: (manifest: BundleManifest | null) => void;
  timers: Timers;
  log: Logger;
};
export type EngineState = 'idle' | 'loading' | 'ready' | 'unavailable';

export function createEngineKeeper({ dir, isNeeded, onBundle, timers, log }: EngineKeeperDeps) {
  const unloading = createTimerSlot(timers);
  let state: EngineState = 'idle';
  let engines: Engines | null = null;
  let probing: Promise<boolean> | undefined;
  let loading: Promise<void> | undefined;

  function markUnavailable({ reason, detail }: BundleRefusal) {
    state = 'unavailable';
    onBundle(null);
    log.warn('pemblokir iklan & pelacak NONAKTIF: daftar filter terbundel tidak tersedia', { reason, detail, dir });
  }

  async function runProbe() {
    const found = await probeBundle(dir).catch((error: Error) => refuse('probe_failed', error.message));
    if (found.ok) onBundle(found.manifest);
    else markUnavailable(found);
    return found.ok;
  }
  const probe = () => (probing ??= runProbe());

  async function load() {
    if (!(await probe())) return;
    const startedMs = timers.monotonicMs();
    const loaded: BundleLoad = await import('./load-bundle')
      .then(({ loadBundle }) => loadBundle(dir))
      .catch((error: Error) => refuse('load_failed', error.message));
    if (!loaded.ok) return markUnavailable(loaded);
    state = 'ready';
    engines = loaded.engines;
    onBundle(loaded.manifest);
    const { version, rules } = loaded.manifest;
    const ms = Math.round(timers.monotonicMs() - startedMs);
    log.info('pemblokir iklan & pelacak dimuat', { version, rules: rules.total, ms });
    followNeed(); // it may have ended meanwhile
  }

  async function ensureEngines(): Promise<Engines | null> {
    if (state === 'idle') {
      state = 'loading';
      loading = load();
    }
    await loading;
    return engines;
  }

  function unload() {
    state = 'idle';
    engines = null;
    log.info('engine pemblokir dilepas dari memori (tidak ada layanan yang memakainya)');
  }

  function followNeed() {
    if (isNeeded()) {
      unloading.cancel();
      void ensureEngines();
    } else if (state === 'ready' && !unloading.isSet()) unloading.set(UNLOAD_AFTER_MS, unload);
  }

  return Object.freeze({
    state: () => state,
    engines: () => engines,
    /** Learns of the lists without loading them. */
    probe,
    /** Null when they are unavailable. Never fails. */
    ensureEngines,
    /** After everything that may have changed `isNeeded`. */
    followNeed,
  });
}
