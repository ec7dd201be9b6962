// For developers: how long after the application's start its window had a frame to show, and its page was read.
import type { App, Window } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';

export function logLoadTimes(window: Window, app: Pick<App, 'uptimeMs'>, log: Logger): readonly Unsubscribe[] {
  const note = (step: string) => () => log.info(`perf: ${step}`, { ms: Math.round(app.uptimeMs) });
  const { page } = window;
  return [
    window.onReadyToShow(note('jendela ready-to-show')),
    ...(page ? [page.onDocumentReady(note('UI dom-ready'))] : []),
  ];
}
