// Stops a page that captured the screen without the application's picker.
import type { Page } from '../../../../host/api';
import { ownerOf, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type CaptureViolationDeps = {
  application: Pick<ViewsDeps, 'host' | 'log' | 'now' | 'timers'>;
  stage: Stage;
};

/** Frames of other sites have processes of their own, which may hold the picture too. */
function frameProcessesOf({ mainFrame }: Page): number[] {
  try {
    const ids = mainFrame?.framesBelow.map(({ processId }) => processId) ?? [];
    return [...new Set(ids)].filter((id) => id > 0 && id !== mainFrame?.processId && id !== process.pid);
  } catch {
    return [];
  }
}

export function createCaptureViolation({ application, stage }: CaptureViolationDeps) {
  const { host, timers, log, now } = application;
  /** The screen-share feature keeps the service from capturing again. */
  return (page: Page | null) => {
    if (!page || page.isDestroyed) return;
    const owner = ownerOf(stage, page);
    if (!owner) {
      log.error('pelanggaran tangkap layar dari halaman tak dikenal diabaikan');
      return;
    }
    const { id } = owner.view;
    owner.view.violationAt = now(); // keeps the page from being brought back
    const processIds = frameProcessesOf(page);
    try {
      page.endProcess();
    } catch (error) {
      log.error('renderer pelanggar tidak bisa dimatikan', { id, err: error });
    }
    for (const processId of processIds) {
      try {
        host.app.endProcess(processId);
      } catch (error) {
        log.error('proses iframe pelanggar tidak bisa dimatikan', { id, err: error });
      }
    }
    const details = { id, kind: owner.kind, frameProcesses: processIds.length };
    log.warn('pelanggaran tangkap layar: renderer layanan dimatikan', details);
    if (owner.kind === 'popup') {
      const { window } = owner.popup;
      timers.after(0, () => {
        if (!window.isDestroyed) window.destroy();
      });
    }
  };
}
