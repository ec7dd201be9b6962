// Silences pages and hides popups while a gate is closed, and leaves them as they were when it opens. Popups are drawn
// inside the main window, so they also hide while another service is chosen, or the window itself shows something.
import type { Page, Window } from '../../../../host/api';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Popup, ViewEntry } from '../service-view';
import { contentBlocked, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type PageGates = ReturnType<typeof createPageGates>;

export type PageGatesDeps = { application: Pick<ViewsDeps, 'settings' | 'log' | 'now'>; stage: Stage };

export function createPageGates({ application, stage }: PageGatesDeps) {
  const { settings, log, now } = application;
  const quietLog = createQuietLog(log, now);
  /** Pages that a gate has muted, and whether they were muted before. */
  const silenced = new WeakMap<Page, boolean>();
  const followed = new WeakSet<Window>();

  const isSilent = (id: string) =>
    stage.gates.privacyActive() ||
    (stage.gates.serviceLocked(id) && settings.get().lock.serviceNotifications === 'muted');

  function applySound(id: string, page: Page) {
    const wasMuted = silenced.get(page);
    const isWanted = isSilent(id);
    if (page.isDestroyed || isWanted === (wasMuted !== undefined)) return;
    try {
      if (isWanted) silenced.set(page, page.isMuted);
      else silenced.delete(page);
      page.setMuted(isWanted || wasMuted === true);
    } catch (error) {
      quietLog.debug(`sound:${id}`, 'bisu audio layanan gagal diterapkan', { id, err: error });
    }
  }

  function applyPopup(id: string, popup: Popup) {
    const { window } = popup;
    if (window.isDestroyed) return;
    const isInFront = stage.activeId === id && stage.teamPanel === null && !stage.overlayOpen;
    if (isInFront && !contentBlocked(stage, id)) {
      const wasHidden = popup.isHiddenByGate;
      popup.isHiddenByGate = false;
      if (wasHidden) window.showWithoutFocus();
    } else if (window.isVisible && !window.isMinimized) {
      popup.isHiddenByGate = true;
      window.hide();
    }
  }

  /** The desktop's taskbar can bring a minimized popup back behind a closed gate. */
  function followPopup(id: string, popup: Popup) {
    const { window } = popup;
    if (followed.has(window)) return;
    followed.add(window);
    window.onRestored(() => applyPopup(id, popup));
    window.onShown(() => applyPopup(id, popup));
  }

  function applySounds({ id, page, popups }: ViewEntry) {
    applySound(id, page);
    for (const popup of popups) applySound(id, popup.page);
  }

  function applyPopups({ id, popups }: ViewEntry) {
    for (const popup of popups) {
      followPopup(id, popup);
      applyPopup(id, popup);
    }
  }

  return Object.freeze({
    apply(view: ViewEntry) {
      applySounds(view);
      applyPopups(view);
    },
    applyAllSounds: () => stage.views.forEach(applySounds),
    applyAllPopups: () => stage.views.forEach(applyPopups),
  });
}
