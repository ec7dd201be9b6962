// Makes the parts of the hub client and joins them. They call each other in circles, but none does so while it is made.
import { join } from 'node:path';
import type { InboxObserver } from '../../../shared/assistant/inbox-observation';
import type { HubStatus } from '../../../shared/online/hub-status';
import { createQuietLog } from '../../base/limits/quiet-log';
import { createAiLockGate } from './ai-lock-gate';
import { createCredentialStore } from './device/credential-store';
import { createPairedDevice } from './device/paired-device';
import { createPairing } from './device/pairing';
import { requestPairing } from './device/pairing-request';
import { resetAiPermissions } from './device/reset-ai-permissions';
import { createForwarding } from './forwarding/forwarding';
import type { HubHello } from './frames/hello';
import { parseHubFrame } from './frames/hub-frame';
import { createAccessGates } from './gates/access-gates';
import { createHandledFeatures } from './gates/handled-features';
import { createHubFeatures } from './gates/hub-features';
import { webDispatchDeps } from './gates/web-dispatch';
import { createListeners, createSafe } from './guarded';
import type { HubClientDeps } from './hub-deps';
import { resolveHubStatus } from './hub-status';
import { createHubStreams, type HubStreams } from './hub-streams';
import { insecureHub, userAgentOf } from './link/hub-address';
import { HubClock } from './link/hub-clock';
import { HubLink } from './link/hub-link';
import { createSocketMaker } from './link/socket-maker';
import { createSuppressions } from './link/suppressions';
import type { CommandDispatcher } from './remote-commands';
import { type FrameHandlers, routeFrame } from './route-frame';
import { DEFAULT_TIMING } from './timing';

/** So that a result never depends on how the hub counts its exact limit. */
const FRAME_MARGIN_BYTES = 1_024;
const RECONNECT_GAP_MS = 60_000;

export function createHubParts(deps: HubClientDeps, inboxObserver: () => InboxObserver) {
  const { hubUrl, appInfo, neighbours, secrets, fetch, resolveProxy, tlsCa, lang, now, timers, log } = deps;
  const timing = { ...DEFAULT_TIMING, ...deps.timing };
  const quiet = createQuietLog(log, now);
  const safe = createSafe(quiet);
  const isInsecure = insecureHub(hubUrl, appInfo.isPackaged);
  const clock = new HubClock(now, timers.monotonicMs);
  const aiGate = createAiLockGate(deps.settings, neighbours.lock);
  const gates = createAccessGates(deps, quiet);
  const suppressions = createSuppressions({ now, log });
  const hub = createHubFeatures(suppressions);

  const news = {
    status: createListeners<HubStatus>(quiet, 'pendengar status hub melempar error'),
    accountChanged: createListeners(quiet, 'pendengar hub melempar error'),
    accountInactive: createListeners(quiet, 'pendengar hub melempar error'),
    revoked: createListeners<{ reason: string | null }>(quiet, 'pendengar hub melempar error'),
    gap: createListeners<number>(quiet, 'pendengar sambung-ulang melempar error'),
  };

  const store = createCredentialStore({
    folder: join(deps.userData, 'hub'),
    secrets,
    now,
    log: log.child('credentials'),
  });
  const device = createPairedDevice({
    store,
    dropWork() {
      safe('cancelAll', () => dispatcher.cancelAll());
      safe('clearJournal', () => dispatcher.clearJournal());
      streams.outbox.clear();
    },
    resetAiPermissions: () => safe('resetAiPermissions', () => resetAiPermissions(deps)),
    log,
  });

  const userAgent = userAgentOf(appInfo);
  const link: HubLink = new HubLink({
    device,
    makeSocket: createSocketMaker({
      hubUrl,
      userAgent,
      resolveProxy,
      checkServer: deps.checkServer,
      tlsCa,
      timing,
      timers,
      now,
      log: log.child('ws'),
    }),
    suppressions,
    isInsecure,
    ownerMismatch: gates.ownerMismatch,
    onText: (text) => routeFrame(parseHubFrame(text), handlers),
    onLost: () => safe('disconnected', streams.disconnected),
    onChange: emitStatus,
    onRevoked: (reason) => news.revoked.emit({ reason }),
    onAccountInactive: () => news.accountInactive.emit(),
    random: deps.random ?? Math.random,
    timing,
    timers,
    now,
    log,
    safe,
  });

  const pairing = createPairing({
    device,
    request: (code, nonce) =>
      requestPairing({ fetch, hubUrl, code, nonce, timeoutMs: timing.pairTimeoutMs, timers, now }),
    onPaired: () => link.onPaired(),
    ownerMismatch: gates.ownerMismatch,
    hasKeyring: store.isAvailable,
    isInsecure,
    platform: appInfo.platform,
    lang,
    now,
    log,
  });

  const forwarding = createForwarding({
    link,
    hub,
    neighbours,
    onOfferChange: () => streams.inventory.changed(),
    quiet,
  });
  const handled = createHandledFeatures(hub, neighbours, forwarding, inboxObserver);
  const { isPaired } = device;
  const { config } = forwarding;
  const streams: HubStreams = createHubStreams(deps, {
    link,
    hub,
    handled,
    gates,
    aiGate,
    config,
    isPaired,
    inboxObserver,
    clock,
    timing,
    quiet,
  });

  const dispatcher: CommandDispatcher = deps.commands.createDispatcher({
    settings: aiGate,
    clock,
    send: link.sendFrame,
    maxFrameBytes: () => Math.max(4_096, hub.limits().maxFrameBytes - FRAME_MARGIN_BYTES),
    serviceList: ({ service, account }, isWeb) =>
      streams
        .listServices(isWeb)
        .filter((entry) => (!service || entry.service === service) && (!account || entry.account === account)),
    web: () => webDispatchDeps(deps, gates.effectiveWebControl),
    updateRequired: gates.versionUnsupported,
    diagAllowed: hub.automationPolicySupported,
  });

  const onAccountChanged = () => news.accountChanged.emit();
  const handlers: FrameHandlers = { onHello, onAccountChanged, dispatcher, streams, forwarding, hub, quiet };

  function checkHello({ deviceId, serverTime, warnings }: HubHello) {
    const offsetMs = serverTime === null ? null : clock.update(serverTime);
    if (offsetMs !== null && clock.isSkewed()) {
      quiet.warn('skew', 'jam lokal berselisih dengan jam hub; memakai jam hub', { offsetMs });
    }
    if (warnings.length > 0) quiet.warn('hello', 'hello memuat field tidak valid (diabaikan)', { warnings });
    const local = device.credentials()?.deviceId;
    if (deviceId !== local)
      quiet.warn('device', 'device_id dari hub berbeda dengan kredensial', { hub: deviceId.slice(0, 64), local });
  }

  function onHello(hello: HubHello) {
    const isRepeated = link.linkId() !== null;
    checkHello(hello);
    hub.take(hello);
    forwarding.notices.noteHello();
    const gapMs = link.takeHello(hello.limits.pingIntervalS);
    const conn = link.linkId();
    if (conn === null) return; // a listener has closed the link
    const offsetMs = clock.isKnown() ? Math.round(clock.offset()) : null;
    if (!isRepeated) log.info('tersambung ke hub', { conn, features: hello.features, offsetMs });

    safe('resendUnacked', () => dispatcher.resendUnacked());
    suppressions.takeEnded(); // this link begins with them open
    safe('connected', () => streams.connected(conn));
    emitStatus();
    config.noteHello(hello.config);
    if (gapMs === null || gapMs < RECONNECT_GAP_MS) return;
    log.info('tersambung ulang setelah putus lama', { seconds: Math.round(gapMs / 1_000) });
    news.gap.emit(gapMs);
  }

  const status = (): HubStatus =>
    resolveHubStatus(
      { ...link.facts(), device: device.record(), isAiEnabled: aiGate.get().ai.enabled, hubUrl, lang: lang() },
      hub,
    );

  let lastEmitted = '';
  /** Called after almost everything; listeners hear only of real changes. */
  function emitStatus(): void {
    const current = status();
    const text = JSON.stringify(current);
    if (text === lastEmitted) return;
    lastEmitted = text;
    news.status.emit(current);
  }

  return {
    timing,
    safe,
    isInsecure,
    clock,
    aiGate,
    suppressions,
    hub,
    handled,
    news,
    device,
    link,
    pairing,
    forwarding,
    streams,
    dispatcher,
    status,
    emitStatus,
  };
}
