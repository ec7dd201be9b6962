// The desktop's one link to the hub: its parts, each made from those before it, and what the rest of the application
// may ask of them.
import { join } from 'node:path';
import type { HubCommand } from '../../../shared/assistant/hub-command';
import { CoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import { createQuietLog } from '../../base/limits/quiet-log';
import { createRecurringTask } from '../../base/timing/recurring-task';
import { createAiLockGate } from './ai-lock-gate';
import { parseHubTestOverrides } from './development/hub-overrides';
import { createScriptedObserver } from './development/scripted-observer';
import { createHubProbes, installHubTestHook } from './development/test-hook';
import { createCredentialStore } from './device/credential-store';
import { createPairedDevice } from './device/paired-device';
import { createPairing } from './device/pairing';
import { requestPairing } from './device/pairing-request';
import { resetAiPermissions } from './device/reset-ai-permissions';
import { followChanges } from './follow-changes';
import { createForwarding } from './forwarding/forwarding';
import type { HubHello } from './frames/hello';
import { parseHubFrame } from './frames/hub-frame';
import { createAccessGates } from './gates/access-gates';
import { createHandledFeatures } from './gates/handled-features';
import { createHubFeatures } from './gates/hub-features';
import { webDispatchDeps } from './gates/web-dispatch';
import { createListeners, createSafe } from './guarded';
import type { HubClientDeps } from './hub-deps';
import { createHubStatus } from './hub-status';
import { createHubStreams } from './hub-streams';
import { insecureHub, userAgentOf } from './link/hub-address';
import { HubClock } from './link/hub-clock';
import { HubLink } from './link/hub-link';
import { createSocketMaker } from './link/socket-maker';
import { createSuppressions } from './link/suppressions';
import { routeFrame } from './route-frame';
import { hubText } from './texts/hub-texts';
import { DEFAULT_TIMING } from './timing';

/** So that a result never depends on how the hub counts its exact limit. */
const FRAME_MARGIN_BYTES = 1_024;
const RECONNECT_GAP_MS = 60_000;

export function createHubClient(deps: HubClientDeps, environment: Readonly<Record<string, string | undefined>>) {
  const {
    hubUrl,
    appInfo,
    neighbours,
    secrets,
    fetch,
    resolveProxy,
    checkServer,
    lookup,
    tlsCa,
    lang,
    now,
    timers,
    log,
  } = deps;
  const timing = { ...DEFAULT_TIMING, ...deps.timing };
  const quiet = createQuietLog(log, now);
  const safe = createSafe(quiet);
  const overrides = parseHubTestOverrides(appInfo.isPackaged, environment);
  const scripted = overrides.scriptedObserver ? createScriptedObserver() : null;
  const inboxObserver = () => scripted?.observer ?? neighbours.inboxObserver;

  // What the user allows now, and what the hub has said of itself.
  const clock = new HubClock(now, timers.monotonicMs);
  const aiGate = createAiLockGate(deps.settings, neighbours.lock);
  const gates = createAccessGates(deps, quiet);
  const suppressions = createSuppressions({ now, log });
  const hub = createHubFeatures(suppressions);

  // This device, and its link.
  const isInsecure = insecureHub(hubUrl, appInfo.isPackaged);
  const { ownerMismatch } = gates;
  const store = createCredentialStore({
    folder: join(deps.userData, 'hub'),
    secrets,
    now,
    log: log.child('credentials'),
  });
  const device = createPairedDevice({
    store,
    resetAiPermissions: () => safe('resetAiPermissions', () => resetAiPermissions(deps)),
    log,
  });
  const makeSocket = createSocketMaker({
    hubUrl,
    userAgent: userAgentOf(appInfo),
    resolveProxy,
    checkServer,
    lookup,
    tlsCa,
    timing,
    timers,
    now,
    log: log.child('ws'),
  });
  const link = new HubLink({
    device,
    makeSocket,
    suppressions,
    isInsecure,
    ownerMismatch,
    timing,
    timers,
    now,
    random: deps.random ?? Math.random,
    log,
    quiet,
    safe,
  });
  const pairing = createPairing({
    device,
    request: (code, nonce) =>
      requestPairing({ fetch, hubUrl, code, nonce, timeoutMs: timing.pairTimeoutMs, timers, now }),
    onPaired: () => link.onPaired(),
    ownerMismatch,
    hasKeyring: store.isAvailable,
    isInsecure,
    platform: appInfo.platform,
    lang,
    now,
    log,
  });
  const status = createHubStatus({ hubUrl, link, device, hub, aiGate, lang, quiet });

  // What goes over the link.
  const forwarding = createForwarding(hub, link, neighbours, quiet);
  const { liveView, config, notices } = forwarding;
  const handled = createHandledFeatures({ hub, forwarding, neighbours, quiet });
  const streams = createHubStreams(deps, {
    link,
    clock,
    hub,
    handled,
    gates,
    aiGate,
    device,
    inboxObserver,
    timing,
    quiet,
  });
  const dispatcher = deps.commands.createDispatcher({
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

  // What each part announces, those made after it hear.
  const accountChanged = createListeners(quiet, 'pendengar hub melempar error');
  const returned = createListeners<number>(quiet, 'pendengar sambung-ulang melempar error');
  const handlers = {
    onHello,
    onCommand,
    onAccountChanged: accountChanged.emit,
    dispatcher,
    streams,
    forwarding,
    hub,
    quiet,
  };
  link.news.text.on((text) => safe('frame', () => routeFrame(parseHubFrame(text), handlers)));
  link.news.lost.on(() => safe('disconnected', streams.disconnected));
  link.news.changed.on(status.look);
  forwarding.onOfferChange(() => streams.inventory.changed());
  device.onEnding(() => {
    safe('cancelAll', () => dispatcher.cancelAll());
    safe('clearJournal', () => dispatcher.clearJournal());
    streams.outbox.clear();
  });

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

  function onCommand({ origin }: HubCommand) {
    if (origin !== 'ai') return;
    device.noteAddress(hubUrl); // an assistant has found us here
    status.look();
  }

  function onHello(hello: HubHello) {
    if (!device.record()?.knownAddress) device.noteAddress(hubUrl);
    const isRepeated = link.linkId() !== null;
    checkHello(hello);
    hub.take(hello);
    notices.noteHello();
    const gapMs = link.takeHello(hello.limits.pingIntervalS);
    const conn = link.linkId();
    if (conn === null) return; // a listener has closed the link
    const offsetMs = clock.isKnown() ? Math.round(clock.offset()) : null;
    if (!isRepeated) log.info('tersambung ke hub', { conn, features: hello.features, offsetMs });

    safe('resendUnacked', () => dispatcher.resendUnacked());
    suppressions.takeEnded(); // this link begins with them open
    safe('connected', () => streams.connected(conn));
    status.look();
    config.noteHello(hello.config);
    if (gapMs === null || gapMs < RECONNECT_GAP_MS) return;
    log.info('tersambung ulang setelah putus lama', { seconds: Math.round(gapMs / 1_000) });
    returned.emit(gapMs);
  }

  const maintenance = createRecurringTask({
    timers,
    periodMs: timing.maintenanceIntervalMs,
    isNeeded: device.isPaired,
    run: () => safe('maintenance', maintain),
  });
  function maintain() {
    safe('prune', () => dispatcher.prune());
    streams.outbox.prune();
    const linkId = link.linkId();
    if (linkId === null) return;
    for (const type of suppressions.takeEnded()) streams.reopen(type, linkId);
    status.look();
  }

  const running = createEndings();
  let isStarted = false;
  let stopping: Promise<void> | null = null;

  const probes = appInfo.isPackaged
    ? undefined
    : createHubProbes({ streams, link, handled, forwarding }, () => isStarted && !stopping);
  if (probes && overrides.testHook) installHubTestHook({ probes, scripted, onSyncChanged: notices.onSyncChanged, log });

  async function stop() {
    running.endAll();
    link.stop();
    config.detachReport();
    safe('disconnected', streams.disconnected);
    safe('shutdown', () => dispatcher.shutdown());
    if (link.linkId() !== null && dispatcher.pending() > 0)
      await dispatcher.idle(timing.shutdownDrainMs).catch(() => {});
    // The link is still open, so these results reach the hub.
    safe('interruptRunning', () => {
      const count = dispatcher.interruptRunning();
      if (count > 0) log.warn('perintah yang masih berjalan saat keluar dijawab interrupted', { count });
    });
    await link.close().catch((err) => log.warn('gagal menutup koneksi saat keluar', { err }));
    safe('flush', () => dispatcher.flush());
  }

  return Object.freeze({
    start(): void {
      if (isStarted || stopping) return;
      isStarted = true;
      safe('recoverStale', () => dispatcher.recoverStale());
      safe('prune', () => dispatcher.prune());
      running.add(
        followChanges(deps, { link, clock, streams, aiGate, handled, emitStatus: status.look, safe }),
        status.onChange(maintenance.look),
        maintenance.stop,
      );
      maintenance.look();
      safe('connect', () => link.start());
    },
    stop: (): Promise<void> => (stopping ??= stop()),

    status: status.get,
    onStatus: status.onChange,
    /** The same, under the name that every feature has for it. */
    onChange: status.onChange,
    reconnect: () => safe('reconnect', () => link.reconnect()),
    /** After the link had been lost for a minute or more. */
    onReconnectedAfterGap: returned.on,

    pair: pairing.pair,
    pairAccount: pairing.pairAccount,
    /** Fails when the credentials cannot be deleted. */
    async unpair(): Promise<void> {
      if (await link.unpair()) return;
      log.error('gagal melepas perangkat');
      throw new CoreError('unpair_failed', hubText(lang(), 'err.unpairFailed'));
    },
    onRevoked: link.news.revoked.on,

    onAccountChanged: accountChanged.on,
    onAccountInactive: link.news.accountInactive.on,
    resumeAfterAccountActive: () => safe('accountActive', () => link.resumeAfterAccountActive()),
    refreshInventory: () => safe('inventory', () => streams.inventory.flushNow()),

    /** The device's token, which also opens sync; only of a device that was paired through the account. */
    async syncCredential(): Promise<string | null> {
      if (isInsecure || link.readCredentials() !== 'ok') return null;
      return device.record()?.accountId ? device.credentials()!.token : null;
    },
    onSyncChanged: notices.onSyncChanged,

    liveViewSupported: hub.liveViewSupported,
    onLiveViewFrame: liveView.onFrame,
    sendLiveViewFrame: liveView.send,
    automationPolicySupported: hub.automationPolicySupported,
    onAutomationPolicy: notices.onAutomationPolicy,
    onUpdateAvailable: notices.onUpdateAvailable,
    inboxSupported: hub.inboxSupported,
    callsSupported: hub.callsSupported,
    sendCallFrame: streams.sendCallFrame,
    screenShareOff: notices.screenShareOff,
    onScreenShareOff: notices.onScreenShareOff,
    teamSupported: hub.teamSupported,
    onTeamSupportedChange: notices.onTeamSupportedChange,

    configSupported: hub.configSupported,
    onConfigHello: config.onConfigHello,
    onConfigChanged: config.onConfigChanged,
    attachConfigReport: config.attachReport,

    /** Not in a packaged build. */
    testHooks: probes,
  });
}
