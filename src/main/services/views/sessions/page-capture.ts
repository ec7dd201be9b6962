// Reads from a living page what it would lose by closing: its address and its session storage.
import type { Frame } from '../../../../host/api';
import { resolveKeepSignedIn, resolveOpenLinks } from '../../../../shared/services/service-options';
import { withTimeLimit } from '../../../base/timing/time-limit';
import { type LiveSession, type OriginCapture, SESSION_CAPTURE_TIMEOUT_MS } from '../../sessions/page-session';
import {
  type ParsedSnapshot,
  parseSnapshot,
  restoreUrlFor,
  type SnapshotProblem,
  snapshotOriginOk,
  snapshotProblem,
} from '../../sessions/page-session-rules';
import { SESSION_PROBE_SCRIPT, SESSION_SNAPSHOT_SCRIPT } from '../../sessions/page-session-scripts';
import type { ServiceAddresses } from '../service-addresses';
import type { ViewEntry } from '../service-view';
import { isCurrent, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

/** The isolated world in which the core reads a page's storage. */
const CORE_SESSION_WORLD_ID = 1991;

export type PageCapture = {
  readonly origin: Omit<OriginCapture, 'at'> | null;
  readonly url: string | null;
  /** The service's start address at that time. */
  readonly home: string;
  /** Why the sign-in would not survive. */
  readonly problem: SnapshotProblem | null;
};

export type PageCapturesDeps = {
  application: Pick<ViewsDeps, 'registry' | 'getDefinition' | 'timers'>;
  stage: Stage;
  addresses: Pick<ServiceAddresses, 'effectiveUrl' | 'isOwnPage'>;
  /** Whether there is room for a capture of that size. */
  wouldFit: (serviceId: string, origin: string, chars: number) => boolean;
};

export function createPageCaptures(deps: PageCapturesDeps) {
  const { application, stage, addresses } = deps;
  const { registry, getDefinition, timers } = application;

  const ask = (frame: Frame, script: string, limitMs: number): Promise<unknown> =>
    withTimeLimit(timers, limitMs, frame.runIsolated(CORE_SESSION_WORLD_ID, script), () => null).catch(() => null);

  /** The address to come back to; null stands for the service's start address. */
  function restorable({ id }: ViewEntry, url: string): string | null {
    const service = registry.get(id);
    if (!service) return null;
    const openLinksInside = resolveOpenLinks(getDefinition(service.type), service) === 'inside';
    return restoreUrlFor({ url, onServiceHost: addresses.isOwnPage(id, url), openLinksInside });
  }

  const addressOf = (view: ViewEntry) =>
    view.page.isDestroyed || !view.document.lastNavTrusted ? null : restorable(view, view.page.url);

  function effectiveUrl({ id }: ViewEntry): string {
    const service = registry.get(id);
    return service ? addresses.effectiveUrl(service) : '';
  }

  /** Null when the answer is late, or belongs to a document that is gone. */
  async function readStorage(view: ViewEntry, limitMs: number): Promise<ParsedSnapshot | null> {
    const { page, document } = view;
    const { docGen } = document;
    const frame = page.mainFrame;
    const origin = frame?.origin;
    if (!frame || !snapshotOriginOk(origin)) return null;
    const answer = await ask(frame, SESSION_SNAPSHOT_SCRIPT, limitMs);
    const isSameDocument = document.docGen === docGen && page.mainFrame?.origin === origin;
    if (answer === null || !isSameDocument) return null;
    const read = parseSnapshot(answer);
    return read.kind === 'ok' && read.origin !== origin ? null : read;
  }

  /** Storage of frames from other origins cannot be given back. */
  async function countForeignSignIns(top: Frame | null): Promise<number> {
    const frames = top?.framesBelow.filter(({ origin }) => origin !== top.origin && snapshotOriginOk(origin)) ?? [];
    const found = await Promise.all(
      frames.map((frame) => ask(frame, SESSION_PROBE_SCRIPT, SESSION_CAPTURE_TIMEOUT_MS)),
    );
    return found.filter((count) => typeof count === 'number' && count > 0).length;
  }

  const isCapturable = (view: ViewEntry) =>
    isCurrent(stage, view) &&
    resolveKeepSignedIn(registry.get(view.id)) &&
    !view.page.isDestroyed &&
    !view.page.isCrashed &&
    view.load.step !== 'new' &&
    view.load.step !== 'failed';

  return Object.freeze({
    isCapturable,
    effectiveUrl,
    addressOf,
    restorable,

    async capture(view: ViewEntry): Promise<PageCapture> {
      const home = effectiveUrl(view);
      const top = view.page.mainFrame;
      const mainOriginOk = snapshotOriginOk(top?.origin);
      const [main, crossOriginStorageFrames] = await Promise.all([
        readStorage(view, SESSION_CAPTURE_TIMEOUT_MS),
        countForeignSignIns(top),
      ]);
      const stored = main?.kind === 'ok' && deps.wouldFit(view.id, main.origin, main.chars);
      return {
        origin: stored ? { origin: main.origin, entries: main.entries, chars: main.chars } : null,
        url: addressOf(view),
        home,
        problem: snapshotProblem({ main, mainOriginOk, crossOriginStorageFrames, stored }),
      };
    },

    /** For the file that brings sessions across a restart; null: nothing certain can be said now. */
    async readLive(view: ViewEntry, limitMs: number): Promise<LiveSession | null> {
      const { id, page } = view;
      const origin = page.mainFrame?.origin;
      const read = await readStorage(view, limitMs);
      if (!read || read.kind === 'invalid' || !origin || !isCapturable(view) || !registry.get(id)) return null;
      // Storage that is too large counts as empty, so that no older copy of it comes back.
      const { entries, chars } = read.kind === 'ok' ? read : { entries: [], chars: 0 };
      return { id, pageId: page.id, origin, entries, chars, url: addressOf(view), home: effectiveUrl(view) };
    },
  });
}
