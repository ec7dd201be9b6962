// The page's one overlay: who may draw over the active service, and the pictures shown in its place.
import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { noteLayer } from './layers';
import {
  CLOSED_OVERLAY,
  createOverlayCoordinator,
  type OverlayCoordinator,
  type OverlayMode,
  type OverlayState,
} from './overlay-coordinator';
import { createSnapshotCache } from './snapshot-cache';

/**
 * How long a dialog keeps its lease after it closed: longer than it takes to fade out, so that the page of the
 * service never comes up through a dialog that is still visible.
 */
export const OVERLAY_LINGER_MS = 240;
/** The same for menus and tips. */
export const MENU_LINGER_MS = 160;

const READY_WAIT_MS = 260;
const PREFETCH_EVERY_MS = 300;

export type OverlayWiring = {
  setOverlay: (open: boolean, mode?: OverlayMode) => Promise<{ snapshot: unknown }>;
  /** Whose page lies in the content area: a service, or the open team panel. */
  activeId: () => string | null;
  /** Asks the core to take a picture ahead of time. */
  prefetch: () => void;
  onError: (error: Error, open: boolean) => void;
};

export const snapshots = createSnapshotCache();

/** The overlay's current state: `useOverlayState((overlay) => overlay.mode)`. */
export const useOverlayState = create<OverlayState>(() => CLOSED_OVERLAY);

/** How many dialogs are open. One that only fades away no longer counts, though it still has its lease. */
export const useOpenDialogs = create(() => 0);

/** The settings or a dialog: what lies under them cannot be read. */
export const coversContent = ({ mode }: Pick<OverlayState, 'mode'>) => mode === 'blur';

let coordinator: OverlayCoordinator | null = null;
let stopFollowing = () => {};
let prefetch: (() => void) | null = null;
let lastPrefetchAt = Number.NEGATIVE_INFINITY;
let owner: string | null = null;

/** Whose page the overlay's current picture shows. */
export const snapshotOwner = () => owner;

function follow({ setOverlay, activeId, onError }: Omit<OverlayWiring, 'prefetch'>) {
  // Who is pictured, and what may be kept, is settled when the core is asked: the user may go on meanwhile.
  let pictured: string | null = null;
  let captureToken = 0;
  let previous = CLOSED_OVERLAY;

  const next = createOverlayCoordinator({
    onError,
    setOverlay(open, mode) {
      if (open) {
        pictured = activeId();
        captureToken = snapshots.token();
      }
      return setOverlay(open, mode);
    },
  });
  stopFollowing();
  stopFollowing = next.subscribe((state) => {
    if (state.snapshot !== previous.snapshot) {
      owner = state.snapshot === null ? null : pictured;
      // A blurred picture is of no use to a menu or to the switch from one service to another.
      if (state.snapshot !== null && owner !== null && state.captured !== 'blur') {
        snapshots.remember(owner, state.snapshot, captureToken);
      }
    }
    previous = state;
    document.documentElement.toggleAttribute('data-modal-open', coversContent(state));
    useOverlayState.setState(state, true);
  });
  coordinator = next;
  return next;
}

/** Called once while the page starts. */
export function installOverlayCoordinator({ prefetch: ahead, ...wiring }: OverlayWiring) {
  prefetch = ahead;
  return follow(wiring);
}

/** Before the page is wired to the core, leases are granted at once and nothing is hidden. */
export const getOverlayCoordinator = (): OverlayCoordinator =>
  coordinator ?? follow({ setOverlay: async () => ({ snapshot: null }), activeId: () => null, onError: () => {} });

/**
 * Has the picture of the active service taken before it is needed, as soon as the pointer comes near a control that
 * will cover it. Answers whether the core was asked.
 */
export function prefetchSwitchSnapshot(nowMs = performance.now()): boolean {
  if (!prefetch || useOverlayState.getState().open || nowMs - lastPrefetchAt < PREFETCH_EVERY_MS) return false;
  lastPrefetchAt = nowMs;
  try {
    prefetch();
    return true;
  } catch {
    return false;
  }
}

/** Holds a lease while `isActive`. It is given back `releaseDelayMs` later, so that what was drawn can fade out first. */
export function useOverlayLease(isActive: boolean, mode: OverlayMode, releaseDelayMs = 0) {
  useEffect(() => {
    if (!isActive) return;
    const release = getOverlayCoordinator().acquire(mode);
    const endLayer = noteLayer();
    const countDialog = (change: 1 | -1) => {
      if (mode === 'blur') useOpenDialogs.setState((count) => count + change);
    };
    countDialog(1);
    return () => {
      countDialog(-1);
      endLayer();
      if (releaseDelayMs > 0) setTimeout(release, releaseDelayMs);
      else release();
    };
  }, [isActive, mode, releaseDelayMs]);
}

/** Whether something over the service may become visible. It never waits longer than `waitMs` from its first render. */
export function useOverlayReady(isNeeded: boolean, waitMs = READY_WAIT_MS): boolean {
  const isReady = useOverlayState((overlay) => overlay.ready);
  const [hasWaited, setHasWaited] = useState(false);

  useEffect(() => {
    const timer = setTimeout(() => setHasWaited(true), waitMs);
    return () => clearTimeout(timer);
  }, [waitMs]);

  return !isNeeded || isReady || hasWaited;
}
