// The desktop's one link to the hub, as the rest of the application sees it.
import { CoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import { createRecurringTask } from '../../base/timing/recurring-task';
import { parseHubTestOverrides } from './development/hub-overrides';
import { createScriptedObserver } from './development/scripted-observer';
import { createHubProbes, installHubTestHook } from './development/test-hook';
import { followChanges } from './follow-changes';
import type { HubClientDeps } from './hub-deps';
import { createHubParts } from './hub-parts';
import { hubText } from './texts/hub-texts';

export function createHubClient(deps: HubClientDeps, environment: Readonly<Record<string, string | undefined>>) {
  const { lang, timers, log } = deps;
  const overrides = parseHubTestOverrides(deps.appInfo.isPackaged, environment);
  const scripted = overrides.scriptedObserver ? createScriptedObserver() : null;
  const parts = createHubParts(deps, () => scripted?.observer ?? deps.neighbours.inboxObserver);
  const { timing, safe, clock, hub, news, device, link, pairing, streams, dispatcher, emitStatus } = parts;
  const { liveView, config, notices } = parts.forwarding;
  const running = createEndings();
  let isStarted = false;
  let stopping: Promise<void> | null = null;

  const probes = deps.appInfo.isPackaged ? undefined : createHubProbes(parts, () => isStarted && !stopping);
  if (probes && overrides.testHook) installHubTestHook({ probes, scripted, onSyncChanged: notices.onSyncChanged, log });

  function maintain() {
    safe('prune', () => dispatcher.prune());
    streams.outbox.prune();
    const linkId = link.linkId();
    if (linkId === null) return;
    for (const type of parts.suppressions.takeEnded()) streams.reopen(type, linkId);
    emitStatus();
  }
  const maintenance = createRecurringTask({
    timers,
    periodMs: timing.maintenanceIntervalMs,
    isNeeded: device.isPaired,
    run: () => safe('maintenance', maintain),
  });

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
        followChanges(deps, { link, clock, streams, aiGate: parts.aiGate, handled: parts.handled, emitStatus, safe }),
        news.status.on(maintenance.look),
        maintenance.stop,
      );
      maintenance.look();
      safe('connect', () => link.start());
    },
    stop: (): Promise<void> => (stopping ??= stop()),

    status: parts.status,
    onStatus: news.status.on,
    /** The same, under the name that every feature has for it. */
    onChange: news.status.on,
    reconnect: () => safe('reconnect', () => link.reconnect()),
    /** After the link had been lost for a minute or more. */
    onReconnectedAfterGap: news.gap.on,

    pair: pairing.pair,
    pairAccount: pairing.pairAccount,
    /** Fails when the credentials cannot be deleted. */
    async unpair(): Promise<void> {
      if (await link.unpair()) return;
      log.error('gagal melepas perangkat');
      throw new CoreError('unpair_failed', hubText(lang(), 'err.unpairFailed'));
    },
    onRevoked: news.revoked.on,

    onAccountChanged: news.accountChanged.on,
    onAccountInactive: news.accountInactive.on,
    resumeAfterAccountActive: () => safe('accountActive', () => link.resumeAfterAccountActive()),
    refreshInventory: () => safe('inventory', () => streams.inventory.flushNow()),

    /** The device's token, which also opens sync; only of a device that was paired through the account. */
    async syncCredential(): Promise<string | null> {
      if (parts.isInsecure || link.readCredentials() !== 'ok') return null;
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
