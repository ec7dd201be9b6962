// Gathers what the decisions about screen captures and fullscreen look at.
import type { Frame, Page } from '../../../../host/api';
import { resolveCallsSettings } from '../../../../shared/app/settings';
import { hostOf } from '../../../base/addresses/address-policy';
import { isRemoteNewest } from '../events/user-activation';
import type { ServiceAddresses } from '../service-addresses';
import type { RemoteUse } from '../service-use';
import type { ViewEntry } from '../service-view';
import { contentBlocked, isInFront, isShown, ownerOf, type PageOwner, type Stage, windowDrawn } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { CaptureFacts as CaptureDecisionFacts, FullscreenFacts, PresenceFacts } from './capture-decisions';

/** What the screen-share feature learns about the frame that wants to capture. */
export type CaptureContext = {
  /**
   * Taken from the view that owns the page, not from the question, so a caller has to compare it
   * with the service it was asked about.
   */
  readonly instanceId: string;
  readonly serviceType: string;
  /**
   * A popup counts only with its top frame; 'subframe' occurs only below a service's own view.
   */
  readonly frameKind: 'main' | 'subframe' | 'popup';
  /** Null for the service's own top frame. */
  readonly frameHost: string | null;
  readonly page: Page;
  readonly frame: Frame;
  /**
   * A snapshot: the age of the last input was worked out when the context was built and does not
   * grow, so build a new context for each decision.
   */
  readonly facts: CaptureDecisionFacts;
};

export type CaptureFacts = ReturnType<typeof createCaptureFacts>;
export type CaptureFactsDeps = {
  application: Pick<ViewsDeps, 'registry' | 'getDefinition' | 'settings' | 'now'>;
  stage: Stage;
  addresses: ServiceAddresses;
  remote: Pick<RemoteUse, 'isControlled' | 'isAnyWatched'>;
};

/** The frame that asks, found by its address when it is not the top one. */
export function resolveRequestFrame(top: Frame | null, isMainFrame: boolean, requestingUrl: string): Frame | null {
  // For the main frame the address is not compared at all.
  if (!top || isMainFrame) return top;
  if (requestingUrl === '') return null;
  // The address must match exactly. Where two attached frames show the same address, the first in
  // framesBelow is taken.
  return top.framesBelow.find((frame) => !frame.isDetached && frame.url === requestingUrl) ?? null;
}

/**
 * Compares node ids rather than frame objects. Null, for a frame outside the page's tree or one
 * inside a popup, ends in no context at all.
 */
function frameKindFor(owner: PageOwner, frame: Frame): CaptureContext['frameKind'] | null {
  const top = frame.page.mainFrame;
  if (!top) return null;
  if (frame.nodeId === top.nodeId) return owner.kind === 'view' ? 'main' : 'popup';
  const isBelow = top.framesBelow.some(({ nodeId }) => nodeId === frame.nodeId);
  return owner.kind === 'view' && isBelow ? 'subframe' : null;
}

export function createCaptureFacts(deps: CaptureFactsDeps) {
  const { application, stage, addresses, remote } = deps;
  const { registry, getDefinition, settings, now } = application;

  function presenceOf(owner: PageOwner): PresenceFacts {
    // A popup's owner carries a view as well, so the service lock and remote control of that view
    // hold for its popups too.
    const { view } = owner;
    const { gates } = stage;
    const isView = owner.kind === 'view';
    // View and popup each count their own gestures: a click in the service's view does not
    // activate its popup, nor the other way round. The time of remote input comes from the view in
    // both cases.
    const gestureAt = isView ? view.input.gestureAt : owner.popup.gestureAt;
    return {
      isAppLocked: stage.isAppLocked,
      isPrivacyActive: gates.privacyActive(),
      isServiceLocked: gates.serviceLocked(view.id),
      isRemoteControlled: remote.isControlled(view.id),
      isVisible: isView ? isShown(stage, view) : !contentBlocked(stage, view.id) && windowDrawn(owner.popup.window),
      isWindowFocused: isView ? isInFront(stage.window) : owner.popup.window.isFocused,
      localInputAgeMs: gestureAt === null ? null : now() - gestureAt,
      lastInputRemote: isRemoteNewest(view.input.remoteAt, gestureAt, now()),
    };
  }

  // Looks at the address of the whole page, so a frame on an allowed host does not help when the
  // page around it has moved elsewhere.
  const isPageOffHost = ({ id, page }: ViewEntry) => addresses.foreignHost(id, page.url) !== null;

  return Object.freeze({
    /** Null when the frame is in no state to capture. */
    captureContext(page: Page | null, frame: Frame | null, requestingUrl: string): CaptureContext | null {
      const owner = ownerOf(stage, page);
      const service = owner && registry.get(owner.view.id);
      const definition = service && getDefinition(service.type);
      const frameKind = owner && frame && frameKindFor(owner, frame);
      // One exit for every missing link of the chain above: an unowned page, an unregistered
      // service, an unknown type or an unfit frame.
      if (!page || !frame || !owner || !service || !definition || !frameKind) return null;
      const { id } = owner.view;
      // Freezing reaches one level only; whoever wants to vary the facts should copy them.
      return Object.freeze({
        instanceId: id,
        serviceType: service.type,
        frameKind,
        frameHost: frameKind === 'main' ? null : hostOf(frame.url),
        page,
        frame,
        facts: {
          ...presenceOf(owner),
          catalogAllows: definition.permissions.includes('display-capture'),
          fromAllowedHost:
            addresses.isOwnPage(id, frame.url) && (requestingUrl === '' || addresses.isOwnPage(id, requestingUrl)),
          isOffHost: owner.kind === 'view' ? isPageOffHost(owner.view) : !addresses.isOwnPage(id, page.url),
          isTransferring: stage.gates.transferOutgoing(id),
          isAutomated: owner.view.automation !== null,
        },
      });
    },

    /** Null when the page may not even ask. */
    fullscreenFacts(serviceId: string, page: Page | null, requestingUrl: string): FullscreenFacts | null {
      const owner = ownerOf(stage, page);
      const service = registry.get(serviceId);
      const definition = service && getDefinition(service.type);
      // Without an owner the left side is undefined, which differs from any id, so this also
      // covers a page that belongs to no service.
      if (owner?.view.id !== serviceId || !definition) return null;
      // For a popup, too, it is the page of the service's view that must still be on its hosts.
      if (!addresses.isOwnPage(serviceId, requestingUrl) || isPageOffHost(owner.view)) return null;
      const presence = presenceOf(owner);
      // The spread has to come first, since the entries after it narrow two of its facts. A
      // visible view under automation thus ends as not visible, and a view nobody controls counts
      // as remote controlled while any service is watched.
      return {
        ...presence,
        isVisible: presence.isVisible && (owner.kind === 'popup' || owner.view.automation === null),
        // Whoever watches from elsewhere would lose the page's place in the window.
        isRemoteControlled: presence.isRemoteControlled || remote.isAnyWatched(),
        catalogAllows: definition.permissions.includes('fullscreen'),
        settingEnabled: resolveCallsSettings(settings.get()).fullscreen,
      };
    },
  });
}
