// Shares the window with the native page of a service. Whoever must draw over that page takes a lease; while there is
// one, the core hides the page and hands back a picture of it. Requests go out one at a time, so the core always sees
// open and close in order, however fast leases come and go.
import { createEvent, type Listener, type Unsubscribe } from '../../../shared/base/event';

/** "plain" for menus and tips (a sharp picture), "blur" for dialogs and full-screen screens. */
export type OverlayMode = 'plain' | 'blur';

export type OverlayState = Readonly<{
  open: boolean;
  mode: OverlayMode | null;
  /** The core has hidden the page, or could not in time: what was waiting may be drawn. */
  ready: boolean;
  /** The picture of the hidden page, as a data address. */
  snapshot: string | null;
  /** How often the overlay has been opened. */
  session: number;
  /** The mode of the picture that is being taken or shown. */
  captured: OverlayMode | null;
}>;

export type OverlayCoordinatorDeps = {
  setOverlay: (open: boolean, mode?: OverlayMode) => Promise<{ snapshot: unknown }>;
  onError?: (error: Error, open: boolean) => void;
  timeoutMs?: number;
};

export type OverlayCoordinator = ReturnType<typeof createOverlayCoordinator>;

// Above the core's own limit for taking a picture, so that an answer on its way still counts.
const REQUEST_TIMEOUT_MS = 4_000;

export const CLOSED_OVERLAY: OverlayState = Object.freeze({
  open: false,
  mode: null,
  ready: false,
  snapshot: null,
  session: 0,
  captured: null,
});

export function createOverlayCoordinator({
  setOverlay,
  onError,
  timeoutMs = REQUEST_TIMEOUT_MS,
}: OverlayCoordinatorDeps) {
  const leases = new Map<number, OverlayMode>();
  const changed = createEvent<OverlayState>((error) => console.error('[overlay] pendengar gagal', error));
  let lastLease = 0;
  let state = CLOSED_OVERLAY;
  let isOpenInCore = false;
  let requestedMode: OverlayMode | null = null;
  let isRefreshWanted = false;
  let inFlight: Promise<void> | null = null;

  function heldMode(): OverlayMode | null {
    if (leases.size === 0) return null;
    return [...leases.values()].includes('blur') ? 'blur' : 'plain';
  }

  function publish(patch: Partial<OverlayState> = {}) {
    const next = Object.freeze({ ...state, ...patch, open: leases.size > 0, mode: heldMode() });
    const isSame = (Object.keys(next) as Array<keyof OverlayState>).every((key) => next[key] === state[key]);
    if (isSame) return;
    state = next;
    changed.emit(next);
  }

  /** The picture in the core's answer; null also for a request that failed or took too long. */
  async function request(open: boolean, mode?: OverlayMode): Promise<string | null> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tooLate = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error('view:setOverlay timeout')), timeoutMs);
    });
    try {
      const answer = await Promise.race([mode ? setOverlay(open, mode) : setOverlay(open), tooLate]);
      return typeof answer?.snapshot === 'string' ? answer.snapshot : null;
    } catch (error) {
      onError?.(error instanceof Error ? error : new Error(String(error)), open);
      return null;
    } finally {
      clearTimeout(timer);
    }
  }

  async function open() {
    const mode = heldMode() ?? 'plain';
    requestedMode = mode;
    publish({ captured: mode });
    const snapshot = await request(true, mode);
    isOpenInCore = true;
    // Without a picture the leaseholders are shown all the same: better over a blank area than not at all.
    publish({ ready: true, snapshot, session: state.session + 1 });
  }

  async function close() {
    publish({ ready: false });
    requestedMode = null;
    await request(false);
    isOpenInCore = false;
    publish({ ready: false, snapshot: null, captured: null });
  }

  async function upgradeToBlur() {
    requestedMode = 'blur';
    const snapshot = await request(true, 'blur');
    if (snapshot !== null && state.snapshot === null) publish({ snapshot, captured: 'blur' });
  }

  function nextStep(): (() => Promise<void>) | null {
    const isWanted = leases.size > 0;
    if (isWanted && isOpenInCore && isRefreshWanted) {
      isRefreshWanted = false;
      return close; // and the step after it opens again
    }
    if (!isWanted) isRefreshWanted = false;
    if (isWanted !== isOpenInCore) return isWanted ? open : close;
    // The way back to "plain" is not asked for: the core keeps its blurred picture until every lease is gone.
    if (isWanted && requestedMode === 'plain' && heldMode() === 'blur') return upgradeToBlur;
    return null;
  }

  function pump() {
    if (inFlight) return;
    const step = nextStep();
    if (!step) return;
    inFlight = step().finally(() => {
      inFlight = null;
      pump();
    });
  }

  return Object.freeze({
    /** Takes a lease; the answer gives it back, and does nothing when called again. */
    acquire(mode: OverlayMode): () => void {
      const lease = ++lastLease;
      leases.set(lease, mode);
      publish();
      pump();
      return () => {
        if (!leases.delete(lease)) return;
        publish();
        pump();
      };
    },

    /** Ends every "plain" lease at once, so that the page comes back when the user presses on its picture. */
    dropPlain() {
      for (const [lease, mode] of leases) {
        if (mode === 'plain') leases.delete(lease);
      }
      publish();
      pump();
    },

    /** Has a new picture taken behind an open dialog. */
    refresh() {
      if (heldMode() !== 'blur') return;
      isRefreshWanted = true;
      pump();
    },

    getState: () => state,
    subscribe: (listener: Listener<OverlayState>): Unsubscribe => changed.on(listener),

    /** Settles once no request is on its way. */
    async idle() {
      while (inFlight) await inFlight;
    },
  });
}
