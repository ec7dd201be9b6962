// Answers what the pages of services ask before they act, and who a page belongs to. In doubt the answer is no.
import type { Page, PageMessage } from '../../../../host/api';
import { resolveCallsSettings } from '../../../../shared/app/settings';
import type { ServiceHello, ShownDialogKind } from '../../../../shared/services/page-messages';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { DownloadOrigin } from '../../downloads/download-manager';
import type { PageDialogs } from '../dialogs/page-dialogs';
import type { TitleUnread } from '../events/title-unread';
import { gestureOf, isRecent } from '../events/user-activation';
import type { PageVisibilitySync } from '../focus/page-visibility';
import type { MessageSender } from '../messages/service-messages';
import type { PermissionHandlers } from '../permissions/permission-handlers';
import type { Overlay } from '../screen/overlay';
import type { ServiceAddresses } from '../service-addresses';
import type { RemoteUse } from '../service-use';
import type { Popup, ViewEntry } from '../service-view';
import {
  contentBlocked,
  isInFront,
  isShown,
  ownerOf,
  type Stage,
  viewOnScreen,
  wantsVisibleUnderOverlay,
  windowDrawn,
} from '../stage';
import type { ViewsDeps } from '../views-deps';

/**
 * One shared answer for services without the shim, with each device present as null so that the
 * shape stays the same.
 */
const NO_DEVICES: ServiceHello['media']['devices'] = { audioInput: null, videoInput: null, audioOutput: null };

export type PageChecksDeps = {
  application: Pick<ViewsDeps, 'registry' | 'getDefinition' | 'settings' | 'timers' | 'log' | 'now'>;
  stage: Stage;
  addresses: Pick<ServiceAddresses, 'isOwnPage'>;
  titles: Pick<TitleUnread, 'strategyOf'>;
  dialogs: Pick<PageDialogs, 'show'>;
  pageVisibility: Pick<PageVisibilitySync, 'answer'>;
  permissions: Pick<PermissionHandlers, 'mayEnterFullscreen'>;
  overlay: Pick<Overlay, 'isSmall'>;
  remote: Pick<RemoteUse, 'isControlled' | 'notice'>;
};

export function createPageChecks(deps: PageChecksDeps) {
  const { application, stage, titles, remote } = deps;
  const { registry, getDefinition, settings, log, now } = application;
  const quietLog = createQuietLog(log, now);

  // Either permission is enough for the shim. Without one the settings are not even read, so the
  // page learns no device labels. With the shim, a chosen input labelled 'Headset' arrives as that
  // label, and a device that was not chosen as null.
  function mediaOf(permissions: readonly string[]): ServiceHello['media'] {
    const shim = permissions.includes('media') || permissions.includes('display-capture');
    if (!shim) return { shim, devices: NO_DEVICES };
    const { devices } = resolveCallsSettings(settings.get());
    return {
      shim,
      devices: {
        audioInput: devices.audioInput?.label ?? null,
        videoInput: devices.videoInput?.label ?? null,
        audioOutput: devices.audioOutput?.label ?? null,
      },
    };
  }

  // A popup has a window of its own, so that window must be drawn, not the main one. Content that
  // is blocked for the service hides its popups too.
  const isPopupOnScreen = (view: ViewEntry, { window }: Popup) =>
    !contentBlocked(stage, view.id) && windowDrawn(window);

  /** A link to a file may open a window of its own, which then stays empty. */
  function closeUnlessUsed({ page, window, gestureAt }: Popup) {
    // All three must hold. An address, a title or a click of the person in the popup is enough to
    // keep it open.
    const isEmpty = page.url === '' && page.title === '' && gestureAt === null;
    // The delay lets downloadOrigin finish its answer while the popup still exists. By the time
    // the timer runs the window may be gone already, so that is checked again.
    if (isEmpty) application.timers.after(0, () => !window.isDestroyed && window.destroy());
  }

  /** A menu or tooltip hides only a part of the page. */
  const isViewSeen = (view: ViewEntry) =>
    windowDrawn(stage.window) &&
    (isShown(stage, view) || (deps.overlay.isSmall() && wantsVisibleUnderOverlay(stage, view)));

  return Object.freeze({
    serviceHello(id: string): ServiceHello | null {
      const service = registry.get(id);
      // An unknown service leaves the definition undefined, so the one check below covers a
      // missing service and a missing definition alike.
      const definition = service && getDefinition(service.type);
      const unread = titles.strategyOf(id);
      if (!definition || !unread) return null;
      const { loginDetector, permissions } = definition;
      return { instanceId: id, serviceType: service.type, unread, loginDetector, media: mediaOf(permissions) };
    },
    unreadStrategy: titles.strategyOf,
    isOnServiceHost: deps.addresses.isOwnPage,

    /** The service of a page or popup; pages of a closing view belong to nobody. */
    serviceForSender(page: Page): MessageSender | null {
      const owner = ownerOf(stage, page);
      return owner && { id: owner.view.id, kind: owner.kind };
    },
    // A view is judged by its place in the main window, a popup by its own window.
    senderOnScreen(page: Page): boolean {
      const owner = ownerOf(stage, page);
      if (!owner) return false;
      return owner.kind === 'view' ? viewOnScreen(stage, owner.view.id) : isPopupOnScreen(owner.view, owner.popup);
    },

    /** The person looks at this popup, and not at another program. */
    isPopupFocused(page: Page): boolean {
      const owner = ownerOf(stage, page);
      return owner?.kind === 'popup' && owner.popup.window.isFocused;
    },

    /** Asked once for each download that begins. */
    downloadOrigin(page: Page | null): DownloadOrigin {
      const owner = ownerOf(stage, page);
      // A page without an owner, or no page at all, still gets a full answer: not visible, never
      // used, no service. The caller need not handle an error.
      if (!owner) return { visible: false, lastInputAt: null, serviceId: null };
      const { view } = owner;
      const { id } = view;
      if (owner.kind === 'popup') {
        const { popup } = owner;
        // This question has an effect: asking it about an unused popup closes that popup shortly
        // after.
        closeUnlessUsed(popup);
        // The popup's own click wins over the borrowed one. Null means that there was neither.
        const lastInputAt = popup.gestureAt ?? popup.borrowedGesture?.at ?? null; // the click that opened it counts too
        return { visible: isPopupOnScreen(view, popup), lastInputAt, serviceId: id };
      }
      // Passed on as a function, so the notice is given only if the receiver calls it. It is
      // handed over only while the service is controlled remotely.
      const blocked = () => remote.notice(id, 'download_blocked');
      return {
        visible: isViewSeen(view),
        lastInputAt: gestureOf(view.input, now()),
        serviceId: id,
        remote: remote.isControlled(id) ? { lastRemoteInputAt: view.input.remoteAt, blocked } : null,
      };
    },

    /** Asked before the page's request; the browser's own question follows. */
    htmlFullscreenAllowed(page: Page, requestingUrl: string): boolean {
      // An error while checking counts as a no, so a page does not get fullscreen because its
      // state could not be read.
      try {
        return deps.permissions.mayEnterFullscreen(page, requestingUrl);
      } catch (error) {
        // The key holds the page's id, so failures of different pages are logged apart.
        quietLog.debug(`fullscreen:${page.id}`, 'pra-cek layar penuh gagal; ditolak', { err: error });
        return false;
      }
    },

    /** A passkey may be asked for only by the page that the person has just used. */
    webauthnAllowed(page: Page): boolean {
      const owner = ownerOf(stage, page);
      // Keyboard focus must be in the asking page itself. This comes first because it holds for
      // views and popups alike.
      if (!owner || !page.isFocused) return false;
      const { view } = owner;
      if (owner.kind === 'view') {
        // A recent click alone is not enough: the view must be showing and the main window in
        // front at the moment of the question.
        return isShown(stage, view) && isInFront(stage.window) && isRecent(view.input.gestureAt, now());
      }
      const { popup } = owner;
      // Stricter than for downloads: only a click inside the popup counts here. The click in the
      // opener that brought the popup up is not accepted.
      return isPopupOnScreen(view, popup) && popup.window.isFocused && isRecent(popup.gestureAt, now());
    },

    pageVisibilityFor: deps.pageVisibility.answer,
    async showPageDialog({ page, frame }: PageMessage, kind: ShownDialogKind, text: string): Promise<boolean> {
      // Without a frame no dialog is shown and the page gets false, the same as a refusal.
      return frame !== null && deps.dialogs.show(page, frame, kind, text);
    },
  });
}
