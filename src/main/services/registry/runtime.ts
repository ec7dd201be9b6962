// What every service is doing right now. Changes are announced together, at most ten times a second.
import { createEvent, type Listener, type Unsubscribe } from '../../../shared/base/event';
import type { ServiceRuntimeState, ServiceRuntimeStates, TransferMark } from '../../../shared/services/runtime-state';
import type { Logger } from '../../base/logging/log';
import type { CancelTimer, Timers } from '../../base/timing/timers';

const MIN_INTERVAL_MS = 100;

export type ServiceRuntimeDeps = {
  timers: Timers;
  log: Pick<Logger, 'error'>;
  minIntervalMs?: number;
};

/** A field without a value stays as it is; null clears it. `markTransfer` alone sets the transfer mark. */
export type RuntimePatch = Partial<Omit<ServiceRuntimeState, 'id' | 'transfer'>>;

export type ServiceRuntime = Readonly<{
  get(id: string): ServiceRuntimeState | undefined;
  all(): ServiceRuntimeStates;
  onChange(listener: Listener<ServiceRuntimeStates>): Unsubscribe;
  ensure(id: string): void;
  patch(id: string, patch: RuntimePatch): void;
  remove(id: string): void;
  /** Forgets the states of all other services and creates those that are missing. */
  sync(ids: readonly string[]): void;
  markTransfer(id: string, mark: TransferMark | null): void;
  /** Unlike `onChange`, called at once, with the id of the service. */
  onTransferMark(listener: Listener<string>): Unsubscribe;
  /** Announces a pending change now. */
  flushNow(): void;
  dispose(): void;
}>;

/** What holds of a service without a page, whatever its last page has told. */
export const WITHOUT_PAGE = Object.freeze({
  status: 'idle',
  unread: 0,
  title: null,
  url: null,
  canGoBack: false,
  canGoForward: false,
  error: null,
  offHost: null,
  heldBack: null,
  sleepReason: null,
} satisfies RuntimePatch);

const newState = (id: string): ServiceRuntimeState =>
  Object.freeze({
    id,
    status: 'idle',
    unread: 0,
    title: null,
    loggedIn: null,
    canGoBack: false,
    canGoForward: false,
    url: null,
    error: null,
  });

/** Equal values, or records whose fields are, one level deep. An absent field and one without a value are the same. */
export function sameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const held = (record: object) => Object.entries(record).filter(([, value]) => value !== undefined);
  const other = new Map(held(b));
  const fields = held(a);
  return (
    fields.length === other.size && fields.every(([key, value]) => other.has(key) && Object.is(value, other.get(key)))
  );
}

export function createServiceRuntime({
  timers,
  log,
  minIntervalMs = MIN_INTERVAL_MS,
}: ServiceRuntimeDeps): ServiceRuntime {
  const states = new Map<string, ServiceRuntimeState>();
  const changed = createEvent<ServiceRuntimeStates>((error) => log.error('listener runtime gagal', { err: error }));
  const transferMarked = createEvent<string>((error) => log.error('listener tanda transfer gagal', { err: error }));
  let cancelTimer: CancelTimer | null = null;
  let announcedAtMs = Number.NEGATIVE_INFINITY;
  let isDirty = false;
  let isDisposed = false;

  const all = (): ServiceRuntimeStates => Object.freeze(Object.fromEntries(states));

  function announce() {
    cancelTimer?.();
    cancelTimer = null;
    if (!isDirty || isDisposed) return;
    isDirty = false;
    announcedAtMs = timers.monotonicMs();
    changed.emit(all());
  }

  // Never announces inside the call that made the change: its caller may be halfway through its own work.
  function store(id: string, state: ServiceRuntimeState | null) {
    if (state) states.set(id, state);
    else states.delete(id);
    isDirty = true;
    if (cancelTimer || isDisposed) return;
    cancelTimer = timers.after(Math.max(0, announcedAtMs + minIntervalMs - timers.monotonicMs()), announce);
  }

  function ensure(id: string): ServiceRuntimeState {
    const known = states.get(id);
    if (known) return known;
    const state = newState(id);
    store(id, state);
    return state;
  }

  function remove(id: string) {
    if (states.has(id)) store(id, null);
  }

  return Object.freeze({
    get: (id: string) => states.get(id),
    all,
    onChange: changed.on,
    ensure(id: string) {
      ensure(id);
    },
    patch(id: string, patch: RuntimePatch) {
      const current = ensure(id);
      const fields = Object.entries(patch).filter(([, value]) => value !== undefined);
      const held = new Map<string, unknown>(Object.entries(current));
      if (fields.every(([field, value]) => sameValue(value, held.get(field)))) return;
      store(id, Object.freeze({ ...current, ...Object.fromEntries(fields) }));
    },
    remove,
    sync(ids: readonly string[]) {
      const wanted = new Set(ids);
      for (const id of [...states.keys()]) if (!wanted.has(id)) remove(id);
      for (const id of wanted) ensure(id);
    },
    markTransfer(id: string, mark: TransferMark | null) {
      const current = states.get(id);
      if (!current || sameValue(mark, current.transfer ?? null)) return;
      store(id, Object.freeze({ ...current, transfer: mark }));
      transferMarked.emit(id);
    },
    onTransferMark: transferMarked.on,
    flushNow: announce,
    dispose() {
      isDisposed = true;
      announce();
      changed.clear();
      transferMarked.clear();
    },
  });
}
