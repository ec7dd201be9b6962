// Tells the window, the hub and, where a page is silent, the user of the calls in the services.
import { resolveCallsSettings } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import type { ServiceNotificationMessage } from '../../../shared/services/page-message-schemas';
import type { ServiceInstance } from '../../../shared/services/service';
import { resolveWebPermissions } from '../../../shared/services/service-options';
import type { CallsStatus } from '../../../shared/sharing/call-status';
import { effectivePreview } from '../../desktop/notifications/notification-rules';
import { createRefusal } from '../../services/registry/refusal';
import type { FeatureHook } from '../../services/views/hooks/feature-hook';
import { createCallDetection } from './call-detection';
import type { CallServiceDeps } from './call-service-deps';
import type { CallService } from './contract';
import { byPriority, type CallOwner, type OwnedCall, toCallView, toHubCalls } from './reports/call-records';
import { callsText } from './reports/ring-notice-texts';
import type { Call } from './signals/call-machine';

/**
 * Joins the calls that detection finds with their services and the current settings, and passes
 * the result on in three ways: a status for the window, a snapshot for the hub, and system notices
 * for rings that pages leave untold. Detection and outside changes (settings, registry, runtime,
 * lock, privacy screen) end in publish, which takes back stale notices and then emits only what
 * differs from last time. Views are worked out afresh on request; only open notices and the texts
 * last sent are remembered. Outside changes are heard from start until stop.
 */
const NOTICE_TAG_PREFIX = 'hv-call-';

export function createCallService(deps: CallServiceDeps): CallService & { readonly viewHook: FeatureHook } {
  const { settings, registry, runtime, views, notifications, neighbours, showWindow, lang, now, timers, log } = deps;
  const refuse = createRefusal(lang);
  const ends = createEndings();
  const statusChanged = createEvent<CallsStatus>((err) => log.warn('pendengar status panggilan melempar', { err }));
  const hubChanged = createEvent<void>((err) => log.warn('pendengar snapshot hub melempar', { err }));
  // The JSON texts last sent to each audience. The window and the hub are compared separately, so
  // news for one does not disturb the other.
  const told = { status: '', hub: '' };
  /** The ids of the ringing calls that have a notice of ours. */
  const announced = new Set<string>();
  /** Notifications in which pages tell of a ringing call, with their services. */
  const toldByPages = new Map<string, string>();

  // Read anew at each use, so no copy of the settings can go stale between two changes.
  const wishes = () => resolveCallsSettings(settings.get());
  // publish and announce are hoisted, but publish reads the constants status and hubSnapshot
  // further down. Detection must therefore not call back while it is still being created.
  const detection = createCallDetection({
    registry,
    runtime,
    pageOf: views.pageOf,
    holdAwake: (id) => views.sleep.holdAwake(id, 'call'),
    keepsAwake: () => wishes().detect.keepAwake,
    onChange: publish,
    onUntoldRing: announce,
    now,
    timers,
    log,
  });

  /** What cannot be read hides it. */
  const isContentHidden = (service: ServiceInstance) =>
    attempt(
      () =>
        neighbours.privacyScreen.isActive() ||
        neighbours.lock.isServiceLocked(service.id) ||
        !effectivePreview(settings.get(), service, neighbours.lock.contentHidden()),
      () => true,
    );

  // Gathers what decides how much of a call may be shown or sent on. It is built for each request,
  // because lock, privacy screen and permissions can change while a call lasts.
  function ownerOf(service: ServiceInstance): CallOwner {
    const { web } = wishes();
    return {
      instanceId: service.id,
      serviceType: service.type,
      serviceName: service.name || service.type,
      contentHidden: isContentHidden(service),
      webNotify: web.notify,
      callerNameSetting: web.callerName,
      webRead: resolveWebPermissions(service).read,
      transfer: Boolean(runtime.get(service.id)?.transfer),
    };
  }

  // A call whose service has left the registry yields an empty list and so drops out, which lets
  // the views rely on an owner.
  function ownedCalls(): OwnedCall[] {
    const calls = detection.calls().flatMap(({ serviceId, call, since }) => {
      const service = registry.get(serviceId);
      return service ? { call, since, owner: ownerOf(service) } : [];
    });
    // Sorts in place, which is harmless here: flatMap has just made this array, so detection's own
    // list keeps its order.
    return calls.sort(byPriority);
  }

  const status = (): CallsStatus => ({
    available: true,
    enabled: wishes().detect.enabled,
    calls: ownedCalls().map(toCallView),
  });
  const hubSnapshot = () => toHubCalls(ownedCalls());

  /** "Incoming call" must not stand there, or come out from behind the privacy screen, once nobody rings any more. */
  function withdrawNotices() {
    const ringing = detection.calls().filter(({ call }) => call.state === 'ringing');
    // Deleting the current entry while looping over a Set or Map is allowed in JavaScript and
    // skips no other entry.
    for (const id of announced) {
      if (ringing.some(({ call }) => call.id === id)) continue;
      announced.delete(id);
      notifications.closeSystemByTagPrefix(NOTICE_TAG_PREFIX + id);
    }
    for (const [notificationId, id] of toldByPages) {
      // Page notices are tied to a service, not to one call: if a second call still rings in the
      // same service, the notice stays.
      if (!ringing.some(({ serviceId }) => serviceId === id)) withdrawPageNotice(id, notificationId);
    }
  }

  function withdrawPageNotice(id: string, notificationId: string) {
    // delete answers true only for a notice noted as telling of a call, so other notifications of
    // the page are left alone and none is dropped twice.
    if (toldByPages.delete(notificationId)) notifications.dropHeld(id, notificationId);
  }

  // Runs after every change, relevant or not. Notices go first, so that none outlasts its ring
  // while listeners are busy with the news.
  function publish() {
    withdrawNotices();
    const next = { status: status(), hub: hubSnapshot() };
    const [statusText, hubText] = [JSON.stringify(next.status), JSON.stringify(next.hub)];
    const news = { status: statusText !== told.status, hub: hubText !== told.hub };
    // Stored before anything is emitted: a listener that causes another publish is then compared
    // with the new texts and does not get the same news again.
    Object.assign(told, { status: statusText, hub: hubText });
    if (news.status) statusChanged.emit(next.status);
    if (news.hub) hubChanged.emit();
  }

  // Called for a ring that no page has told of. The caller is named only if known and if the
  // service's content may be shown; otherwise the body is neutral.
  function announce(serviceId: string, { n, id, kind, caller }: Call) {
    const service = registry.get(serviceId);
    if (!service || !notifications.mayAnnounce(serviceId)) return;
    const mayName = caller !== null && !isContentHidden(service);
    // Noted under the same id that the tag carries, as withdrawNotices finds and closes the notice
    // by it once the ringing ends.
    announced.add(id);
    notifications.showSystem({
      tag: NOTICE_TAG_PREFIX + id,
      title: callsText(lang(), kind === 'video' ? 'incomingVideoTitle' : 'incomingTitle', {
        service: service.name || service.type,
      }),
      body: mayName ? callsText(lang(), 'bodyCaller', { caller }) : callsText(lang(), 'bodyNoCaller'),
      privateBody: callsText(lang(), 'privateBody'),
      onClick() {
        showWindow();
        // A lock that cannot be read counts as locked: the window comes up, but the service is not
        // opened behind the lock.
        if (attempt(neighbours.lock.isLocked, () => true)) return; // the lock screen is in front
        // The click may come long after the ring, when the service is gone or being moved. The
        // refusal then ends in the log, as no caller waits for it.
        attempt(
          () => open(serviceId),
          (err) => log.warn('membuka layanan dari notifikasi panggilan gagal', { id: serviceId, err }),
        );
      },
    });
    log.info('notifikasi panggilan masuk ditampilkan aplikasi', { id: serviceId, call: n });
  }

  function open(id: string) {
    if (!registry.get(id)) refuse('not_found', 'err.notFound');
    const state = runtime.get(id);
    // Only an outgoing transfer stands in the way; with an incoming one the service still opens.
    if (state?.transfer?.direction === 'outgoing') refuse('transfer_in_progress', 'err.transferBusy');
    showWindow();
    views.activate(id);
    // Activation is not counted on to wake a hibernated service, so it is woken explicitly.
    if (state?.status === 'hibernated') views.sleep.wake(id);
  }

  // Serves the first start and each later change. It publishes even if detection stays as it was,
  // since settings also decide what the views may reveal.
  function applySettings() {
    detection.turn(wishes().detect.enabled);
    detection.updateHolds();
    publish();
  }

  return Object.freeze({
    status,
    onChange: statusChanged.on,
    open,
    hubSnapshot,
    onHubSnapshot: hubChanged.on,
    // An ended call stays in the list for a moment, so being listed is not enough.
    inCall: (id: string) => detection.calls().some(({ serviceId, call }) => serviceId === id && call.state !== 'ended'),
    /** Right after it has ended, a call still counts for a moment, but no page captures any more. */
    isTalking: (id: string) =>
      detection.isCapturing() &&
      detection.calls().some(({ serviceId, call }) => serviceId === id && call.state === 'active'),
    capturing: detection.isCapturing,
    handleServiceMedia: detection.handleServiceMedia,
    observeNotification(id: string, notification: ServiceNotificationMessage) {
      // Only notifications that detection takes for a ringing call are noted, to be withdrawn when
      // the ringing stops.
      if (detection.observeNotification(id, notification)) toldByPages.set(notification.id, id);
    },
    observeNotificationClose(id: string, notificationId: string) {
      detection.observeNotificationClose(id, notificationId);
      withdrawPageNotice(id, notificationId);
    },
    viewHook: {
      name: 'calls',
      onView: ({ instance, page }) => detection.watchPage(instance.id, page, false),
      onPopup: ({ instance, page }) => detection.watchPage(instance.id, page, true),
    },

    start() {
      ends.add(
        settings.onChange(applySettings),
        registry.onChange(() => {
          // Calls of removed services are dropped before publishing, so the news is already free
          // of them.
          detection.dropUnknown();
          publish();
        }),
        runtime.onChange(() => {
          detection.readTitles();
          publish();
        }),
        neighbours.lock.onChange(publish),
        neighbours.privacyScreen.onChange(publish),
      );
      // Comes after the subscriptions, so no change can slip in between the first publish and the
      // listening.
      applySettings();
    },
    async stop() {
      // Outside sources are cut first and the events cleared last, so anything detection reports
      // while stopping can still reach its listeners.
      ends.endAll();
      detection.stop();
      statusChanged.clear();
      hubChanged.clear();
    },
  });
}
