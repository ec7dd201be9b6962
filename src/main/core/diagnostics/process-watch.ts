// Tells of pages and helper processes that broke or hung: by the type of service they belong to, never by the service.
import type { App, Page } from '../../../host/api';
import type { TelemetryInput } from '../../../shared/app/telemetry-contract';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Timers } from '../../base/timing/timers';
import { APP_ORIGIN, LIVE_VIEW_ORIGIN } from '../../desktop/app-pages/page-sites';
import { partitionOf } from '../../services/views/hooks/hook-runner';

const NOT_A_FAILURE = ['clean-exit', 'memory-eviction'];
const MAX_DURATION_MS = 24 * 60 * 60_000;

export type KnownService = { readonly id: string; readonly type: string };
export type ProcessWatchDeps = {
  app: Pick<App, 'onPageProcessGone' | 'onProcessGone' | 'onPageCreated'>;
  services: () => readonly KnownService[];
  record: (event: TelemetryInput) => void;
  timers: Pick<Timers, 'monotonicMs'>;
};

/** What the page serves. Null: nothing of ours, so nobody hears of it. Popups share their service's partition. */
export function classifySurface(page: Pick<Page, 'session' | 'url'>, services: readonly KnownService[]): string | null {
  const service = services.find(({ id }) => partitionOf(id) === page.session.partition);
  if (service) return service.type;
  if (page.url.startsWith(`${LIVE_VIEW_ORIGIN}/`)) return 'liveview';
  return page.url.startsWith(`${APP_ORIGIN}/`) ? 'ui' : null;
}

export function watchProcesses({ app, services, record, timers }: ProcessWatchDeps): Unsubscribe {
  function followHangs(page: Page) {
    let since: number | null = null;
    page.onUnresponsive(() => {
      since ??= timers.monotonicMs();
    });
    page.onResponsive(() => {
      if (since === null) return;
      const durationMs = Math.min(Math.round(timers.monotonicMs() - since), MAX_DURATION_MS);
      since = null;
      const surface = classifySurface(page, services());
      if (surface) record({ kind: 'unresponsive', service_type: surface, duration_ms: durationMs });
    });
  }

  const ends = createEndings([
    app.onPageCreated(followHangs),
    app.onPageProcessGone(({ page, reason, exitCode }) => {
      const surface = classifySurface(page, services());
      if (!surface || NOT_A_FAILURE.includes(reason)) return;
      record({ kind: 'renderer_gone', reason, exit_code: exitCode, service_type: surface });
    }),
    app.onProcessGone(({ type, reason, exitCode }) => {
      if (NOT_A_FAILURE.includes(reason)) return;
      const gone = { reason, exit_code: exitCode };
      const name = type.trim().replace(/\s+/g, '_').slice(0, 32);
      record(type === 'GPU' ? { kind: 'gpu_gone', ...gone } : { kind: 'child_gone', ...gone, child_type: name });
    }),
  ]);
  return ends.endAll;
}
