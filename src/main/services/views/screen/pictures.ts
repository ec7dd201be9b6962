// Takes the pictures that stand in for a service's page while the UI page covers it.
import type { Page } from '../../../../host/api';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { isWithin } from '../../../base/limits/rate-gate';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { ViewEntry } from '../service-view';
import { isCurrent, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import {
  bitmapLooksEmpty,
  SNAPSHOT_EMPTY_SAMPLE_WIDTH,
  type SnapshotMode,
  snapshotEncoding,
} from './snapshot-encoding';

/**
 * An overlay keeps the page on screen until its picture settles, so this also limits how long a
 * page that does not paint can delay it.
 */
const SNAPSHOT_TIMEOUT_MS = 2_000;
/**
 * The age up to which a finished picture is used again, unless the caller of `ofView` asks for a
 * fresher one.
 */
const SNAPSHOT_CACHE_MS = 1_500;

/** `key` tells of what: also the size and address that the page had. */
type Picture = { readonly key: string; readonly at: number; readonly data: string };
/**
 * An empty picture still carries its data: the switch falls back on the last one when its attempts
 * run out.
 */
export type TargetPicture = { data: string; isEmpty: boolean };

export type Pictures = ReturnType<typeof createPictures>;
export type PicturesDeps = {
  application: Pick<ViewsDeps, 'timers' | 'log' | 'now'>;
  stage: Stage;
};

export function createPictures({ application, stage }: PicturesDeps) {
  const { timers, log, now } = application;
  const quietLog = createQuietLog(log, now);
  // Captures that are still running, by key. Finished pictures live in the two stores below.
  let pending = new Map<string, Promise<string | null>>();
  // One picture for each view, the latest of whatever mode: a "blur" one replaces a "plain" one,
  // and the key keeps them from being mixed up.
  let ofViews = new WeakMap<ViewEntry, Picture>();
  let panelPicture: Picture | null = null;

  stage.opened.on((view) => {
    const { page } = view;
    // The key knows size and address but not content, so a reload at the same address would
    // otherwise hand out the picture of the old page.
    for (const listen of [page.onCommitted, page.onNavigatedInPage, page.onLoadFinished, page.onProcessGone]) {
      listen(() => ofViews.delete(view));
    }
  });
  stage.changed.on(() => {
    for (const view of stage.views.values()) if (!view.isAttached) ofViews.delete(view);
  });

  // A view of a with 660 by 600 in mode "plain" gives `a|plain|660x600|` and then the address. A
  // mode of null leaves its field empty, which differs from both named modes.
  const keyOf = (owner: string, mode: SnapshotMode | null, size: { width: number; height: number }, page: Page) =>
    [owner, mode, `${size.width}x${size.height}`, page.url].join('|');

  /** Null when the page paints nothing in time. */
  const inTime = <T>(picture: Promise<T>) => withTimeLimit<T | null>(timers, SNAPSHOT_TIMEOUT_MS, picture, () => null);

  // A timeout and a JPEG without bytes both give null. A failed capture rejects, and the callers
  // catch it.
  async function capture(page: Page, mode: SnapshotMode | null): Promise<string | null> {
    const jpeg = await inTime(page.captureJpeg(snapshotEncoding(mode)));
    return jpeg?.length ? `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}` : null;
  }

  /** Whether the picture may still be handed out: much can close while it is being taken. */
  const mayShow = (view: ViewEntry) =>
    isCurrent(stage, view) && view.isAttached && !stage.isAppLocked && !stage.uiSuspended;

  async function take(view: ViewEntry, mode: SnapshotMode | null, key: string): Promise<string | null> {
    const { id, page } = view;
    try {
      const taken = await capture(page, mode);
      // Asked again after the wait, because the user may have switched or locked the app
      // meanwhile. A picture that may not be shown is not stored either.
      const data = mayShow(view) ? taken : null;
      // The age counts from the end of the capture, not from the request.
      if (data) ofViews.set(view, { key, at: now(), data });
      return data;
    } catch (error) {
      quietLog.debug(`view:${id}`, 'snapshot view gagal', { id, err: error });
      return null;
    }
  }

  /** Callers that want the same picture share it. */
  function share(key: string, make: () => Promise<string | null>): Promise<string | null> {
    const running = pending.get(key);
    if (running) return running;
    // `forgetAll` puts a new map in place. The run must remove itself from the map it was entered
    // in, or its late end would delete a newer run with the same key.
    const own = pending;
    // The removal happens in a later microtask even if the work is done at once, so it cannot come
    // before the `set` below.
    const made = make().finally(() => own.delete(key));
    pending.set(key, made);
    return made;
  }

  async function takePanel(page: Page, mode: SnapshotMode | null, key: string): Promise<string | null> {
    try {
      const taken = await capture(page, mode);
      // Another panel may have taken the place meanwhile, so the page itself is compared and not
      // just whether there is a panel.
      const isStill = stage.teamPanel?.page === page && !stage.isAppLocked && !stage.isDisposed;
      const data = isStill ? taken : null;
      if (data) panelPicture = { key, at: now(), data };
      return data;
    } catch (error) {
      log.debug('snapshot panel tim gagal', { err: error });
      return null;
    }
  }

  const isFresh = (picture: Picture | null | undefined, key: string, maxAgeMs: number): picture is Picture =>
    picture?.key === key && isWithin(picture.at, maxAgeMs, now());

  return Object.freeze({
    /** Of a view that is on screen. */
    async ofView(view: ViewEntry, mode: SnapshotMode | null, maxAgeMs = SNAPSHOT_CACHE_MS): Promise<string | null> {
      // Made before the capture: if the view is resized meanwhile, the picture keeps the old size
      // in its key and the next call takes a new one.
      const key = keyOf(view.id, mode, view.view.bounds, view.page);
      const last = ofViews.get(view);
      if (isFresh(last, key, maxAgeMs)) return last.data;
      return share(key, () => take(view, mode, key));
    },

    async ofPanel(mode: SnapshotMode | null): Promise<string | null> {
      const panel = stage.teamPanel;
      if (!panel || panel.page.isDestroyed) return null;
      // There is one slot for the pictures of all panels, so the key names the page to tell them
      // apart.
      const key = keyOf(`panel ${panel.page.id}`, mode, panel.bounds, panel.page);
      if (isFresh(panelPicture, key, SNAPSHOT_CACHE_MS)) return panelPicture.data;
      return share(key, () => takePanel(panel.page, mode, key));
    },

    /** Of a view that stays hidden. Empty: the page has painted nothing yet. */
    async ofHidden(view: ViewEntry): Promise<TargetPicture | null> {
      const { id, page } = view;
      try {
        // The small one comes first: what it shows is in the other one too.
        const small = inTime(page.capture({ maxWidth: SNAPSHOT_EMPTY_SAMPLE_WIDTH }));
        // Both are requested before either is awaited. If the page paints between the two, the
        // small one still looks empty and costs another attempt; in the other order an empty
        // picture could pass as a painted one.
        const [tested, data] = await Promise.all([small, capture(page, 'plain')]);
        if (!tested || !data || !mayShow(view)) return null;
        const isEmpty = bitmapLooksEmpty(tested.pixels());
        // An empty picture is not stored, or an overlay opened soon after could get it from
        // `ofView`.
        if (!isEmpty) ofViews.set(view, { key: keyOf(id, 'plain', view.view.bounds, page), at: now(), data });
        return { data, isEmpty };
      } catch (error) {
        quietLog.debug(`target:${id}`, 'potret tujuan transisi gagal', { id, err: error });
        return null;
      }
    },

    /** What was on screen must not come back after a lock. */
    forgetAll() {
      // New stores instead of cleared ones: later callers cannot join a capture that began before,
      // while that one still tidies up its own map.
      ofViews = new WeakMap();
      pending = new Map();
      panelPicture = null;
    },
  });
}
