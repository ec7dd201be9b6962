// Asks the person at the computer what a service may show to others, and ends that when it has to. Loaded when a service
// first asks.
import { randomBytes } from 'node:crypto';
import type { CaptureChoice, CaptureQuestion, Window } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import { SCREEN_SHARE_LIMITS } from '../../../shared/sharing/call-contract';
import type { ScreenShareView } from '../../../shared/sharing/screen-share';
import { createQuietLog } from '../../base/limits/quiet-log';
import {
  decideDisplayCapture,
  displayCaptureCheck,
  type ShareFacts,
} from '../../services/views/capture/capture-decisions';
import type { CaptureContext } from '../../services/views/capture/capture-facts';
import { captureText } from '../../services/views/capture/capture-texts';
import { type CaptureSource, releaseSource, type ServiceSource } from './capture-source';
import { createPickerSources } from './picker/picker-sources';
import { openPickerWindow } from './picker/picker-window';
import { askWhatToShare, type ShareQuestion } from './picker/share-question';
import { createRequestCount } from './request-count';
import { createRunningShares } from './running-shares';
import type { ScreenShareDeps } from './screen-share-deps';
import { screenShareText } from './screen-share-texts';
import { createShareGates } from './share-gates';
import { createShareNotifier, SCREEN_SHARE_TAG_PREFIX } from './share-notifier';
import { createSharePill } from './share-pill';

/**
 * Takes a page's request to capture through checks, a picker and a single-use grant to a running
 * share. request decides and asks, and leaves the choice in granted; capture then takes it out and
 * starts the share if page and frame are the ones that asked. Changes of lock, privacy, gates and
 * settings run through applyGates, which rechecks an open question and may end shares. Each change
 * ends in emit, which updates the pill and tells the owner.
 */
const START_NOTIFY_DELAY_MS = 700;
/** Why its window went without anybody's wish. */
const PICKER_FAILURES: ReadonlySet<string> = new Set(['picker_not_ready', 'load_failed', 'crashed']);
/**
 * 12 bytes give 16 characters in base64url, without padding. Share ids come from here, and the
 * notifier tests them against SCREEN_SHARE_ID_PATTERN before it stops anything, so a new length
 * has to fit that pattern.
 */
const newId = () => randomBytes(12).toString('base64url');
const newToken = () => randomBytes(18).toString('base64url');

export type SharingOwner = {
  shareFacts: (serviceId: string, requestsLastMinute?: number) => ShareFacts;
  /** `state` may answer something else now. */
  onChange: () => void;
};
export type Sharing = ReturnType<typeof createSharing>;

export function createSharing(deps: ScreenShareDeps, { shareFacts, onChange }: SharingOwner) {
  const { host, settings, registry, views, neighbours, activations, showWindow, notifyUser, lang, now, timers, log } =
    deps;
  const quietLog = createQuietLog(log, timers.monotonicMs);
  const gates = createShareGates(deps);
  const requests = createRequestCount(timers.monotonicMs);
  // Ids of services that punish has put here. Nothing in this closure takes one out again, so an
  // entry lasts as long as this instance.
  const blocked = new Set<string>();
  const endings = createEndings();
  let question: ShareQuestion | null = null;
  // The picker's yes on its way from request to capture. It serves one capture only.
  let granted: { context: CaptureContext; source: CaptureSource } | null = null;

  // The callbacks reach pill and notifier, which are created further down. That works because emit
  // and tellLater are hoisted and read them only when called, so no share may start or change
  // before this function has got past both.
  const shares = createRunningShares({
    newId,
    holdAwake: views.sleep.holdAwake,
    keepsAwake: gates.keepsAwake,
    onStarted: tellLater,
    onChange: emit,
    now,
    timers,
    log,
  });
  const notifier = createShareNotifier({
    notifications: host.notifications,
    platform: host.app.platform,
    isHidden: gates.isHidden,
    showWindow,
    stop: stopSharing,
    lang,
    log: log.child('notify'),
  });

  const pill = createSharePill({
    setFloatingBar: host.setFloatingBar,
    isWanted: () => gates.switches().indicatorPill,
    isHidden: gates.isHidden,
    stopAll: () => stopSharing('all'),
    lang,
  });

  // The registry is asked each time, so a renamed service shows its present name. One that is no
  // longer registered falls back to its type.
  const nameOf = ({ instanceId, serviceType }: CaptureContext) => registry.get(instanceId)?.name ?? serviceType;

  function emit() {
    pill.update(shares.list());
    onChange();
  }

  function tellLater({ shareId }: ScreenShareView) {
    // The share is looked up again after the 700 ms, because it may have ended by then. The focus
    // is also judged at that moment, not at the start: somebody who has a window of the
    // application in front gets no notification.
    timers.after(START_NOTIFY_DELAY_MS, () => {
      const share = shares.list().find((known) => known.shareId === shareId);
      if (share && !host.app.focusedWindow()) notifier.started(share);
    });
  }

  function stopSharing(target: string) {
    // An id that matches no running share ends nothing.
    shares.endWhere('user', (_services, shareId) => target === 'all' || target === shareId);
  }

  function endAll(reason: string) {
    question?.cancel(reason);
    shares.endWhere(reason, () => true);
  }

  /** Why the service that has asked may not share any more. */
  function findProblem({ page, frame, instanceId, frameHost }: CaptureContext): string | null {
    // The context is taken afresh with the frame's present address, because the stored one only
    // tells how things stood at the request. If another service or another host now answers for
    // that frame, the one that asked is gone.
    const current = views.displayCaptureContext(page, frame, frame.url);
    if (current?.instanceId !== instanceId || current.frameHost !== frameHost) return 'requester_gone';
    if (current.facts.isRemoteControlled) return 'remote_control';
    if (current.facts.isAutomated) return 'ai_busy';
    // No count of recent requests is handed over here, unlike in request, so that rechecking an
    // open question does not weigh the rate again.
    return displayCaptureCheck(current.facts, shareFacts(instanceId)) ? null : 'gate';
  }

  /** The other services, as far as a person could look at them now. */
  function listServices(askerId: string): ServiceSource[] {
    // The labels are service names, so nothing is offered while names are hidden.
    if (gates.isHidden()) return [];
    return registry.list().flatMap(({ id, name, enabled }) => {
      const page = views.pageOf(id);
      const isOffered = enabled && id !== askerId && !gates.isLocked(id) && !gates.hasNoView(id);
      return isOffered && page?.mainFrame && !page.isCrashed
        ? [{ kind: 'service', label: name, instanceId: id, page } as const]
        : [];
    });
  }

  /** A popup's own window, or the one that shows the service. */
  function parentOf({ frameKind, page }: CaptureContext): Window | null {
    // A popup whose own window cannot be found falls back to the main window, and without a main
    // window the result is null.
    const windows = host.app.windows();
    const own = frameKind === 'popup' && windows.find((window) => window.page === page);
    return own || (windows.find(({ kind }) => kind === 'main') ?? null);
  }

  // The promise settles only through onSettled: with the chosen source, or with null when there is
  // none. Until then question holds the open picker, which applyGates and endAll reach through
  // that variable.
  const ask = (context: CaptureContext) =>
    new Promise<CaptureSource | null>((resolve) => {
      const { instanceId, frameKind } = context;
      // Only sessions in control mode count, and only on an account other than the asker's own.
      const isRemoteElsewhere = () =>
        neighbours.liveView.status().sessions.some(({ mode, account }) => mode === 'control' && account !== instanceId);
      question = askWhatToShare({
        context,
        requestId: newId(),
        serviceName: nameOf(context),
        sources: createPickerSources({
          chooseScreen: host.chooseScreen,
          // Handed over as a function, so that the gates are read when the picker wants the list
          // and not when it opens.
          services: () => listServices(instanceId),
          newToken,
          timers,
        }),
        openWindow: (events) =>
          openPickerWindow({
            host,
            parent: parentOf(context),
            title: screenShareText(lang(), 'pickerTitle'),
            lang: lang(),
            timers,
            ...events,
          }),
        offersServices: () => gates.switches().serviceSources,
        isRemoteElsewhere,
        findProblem: () => findProblem(context),
        goneText: () => screenShareText(lang(), 'requestGone'),
        now,
        timers,
        onSettled(source, reason) {
          // Cleared before emit, or state would still report an open picker.
          question = null;
          log.info('pemilih berbagi layar ditutup', { id: instanceId, reason });
          // Only these reasons are told as an error, since here the picker failed without a choice
          // by the person.
          if (PICKER_FAILURES.has(reason)) {
            notifyUser({ kind: 'error', message: screenShareText(lang(), 'pickerFailed') });
          }
          if (reason === 'remote_control') {
            const message = captureText(lang(), 'remoteControl', { service: nameOf(context) });
            notifyUser({ kind: 'info', message });
          }
          emit();
          resolve(source);
        },
      });
      log.info('pemilih berbagi layar dibuka', { id: instanceId, frameKind });
      emit();
    });

  /** A page that got past the picker may not try again. */
  function punish({ page }: CaptureQuestion, serviceId: string) {
    log.warn('tangkap layar tanpa pemilih', { id: serviceId });
    blocked.add(serviceId);
    views.violation(page);
    emit();
  }

  // The open question is rechecked in any case, but running shares end only when stopOnLock is
  // set. One locked service among those of a share is enough to end it, and hidden names count as
  // a lock too. emit follows even if nothing ended, because the pill's wording depends on whether
  // names may be shown.
  function applyGates() {
    question?.check();
    if (gates.switches().stopOnLock) shares.endWhere('gate', (services) => services.some(gates.isLocked));
    emit();
  }

  return Object.freeze({
    state: () => ({ shares: shares.list(), pickerOpen: question !== null, blocked: [...blocked] }),
    stopSharing,

    async request(context: CaptureContext): Promise<boolean> {
      const { instanceId, frameKind, facts } = context;
      // Noted before the decision, so refused requests count as well.
      const recent = requests.note(instanceId);
      const isFull = shares.list().length >= SCREEN_SHARE_LIMITS.maxShares;
      // The first refusal wins: the capture rules, then the limit on shares, then the fresh look
      // at the requester. With maxShares shares running, an otherwise acceptable request gets
      // 'busy' and no picker opens.
      const refusal =
        decideDisplayCapture(facts, shareFacts(instanceId, recent)) ?? (isFull ? 'busy' : findProblem(context));
      if (refusal) {
        // The key joins service and refusal, so a second reason from the same service is not taken
        // for a repetition of the first.
        quietLog.info(`${instanceId}:${refusal}`, 'permintaan berbagi layar ditolak', {
          id: instanceId,
          reason: refusal,
          frameKind,
        });
        return false;
      }
      const source = await ask(context);
      granted = source && { context, source };
      return source !== null;
    },

    // The host asks this right after the yes, and for nobody else.
    async capture(serviceId: string, asked: CaptureQuestion): Promise<CaptureChoice | null> {
      // Taken out before the check, so a second capture after the same yes finds null and ends in
      // punish.
      const grant = granted;
      granted = null;
      // Without a grant the left sides are undefined and do not match the asking page, which leads
      // to the same refusal. A source chosen for another page or frame is released first, since no
      // share will take it over.
      if (grant?.context.page !== asked.page || grant?.context.frame !== asked.frame) {
        if (grant) releaseSource(grant.source);
        punish(asked, serviceId);
        return null;
      }
      return shares.start(grant.context, nameOf(grant.context), grant.source);
    },

    endAll,

    start() {
      endings.add(
        neighbours.lock.onChange(applyGates),
        neighbours.privacyScreen.onChange(applyGates),
        views.onGatesChange(applyGates),
        settings.onChange(() => {
          // Switching the feature off ends all shares, whatever stopOnLock says. The holds are
          // renewed next, because keepAwake may have changed in the same settings, and applyGates
          // comes last so that its emit tells the result.
          if (!gates.switches().enabled) shares.endWhere('disabled', () => true);
          shares.renewHolds();
          applyGates();
        }),
        activations.register(SCREEN_SHARE_TAG_PREFIX, ({ tag, actionIndex }) => notifier.activate(tag, actionIndex)),
      );
    },
    stop() {
      // The listeners go first, so no gate or settings change runs applyGates while the shares are
      // being ended.
      endings.endAll();
      endAll('shutdown');
    },
  });
}
