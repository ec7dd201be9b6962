/*
 * Calls the shell's real actions and checks the arguments they send against the schema of the
 * channel used, so that the two cannot drift apart unnoticed. Each call gets a new bridge and a
 * new store, and its request is read but never answered. Refusals are collected and compared at
 * the end, so one run names them all. An action with a new channel is covered only once it is
 * added to the table.
 */
import assert from 'node:assert/strict';
import { safeParse } from 'valibot';
import { test } from 'vitest';
import { INVOKE_ARG_SCHEMAS } from '../../../shared/bridge/request-arguments';
import type { ServiceInstance } from '../../../shared/services/service';
import type { Workspace } from '../../../shared/services/workspace';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { unlockApp } from '../../features/privacy/lock/lock-requests';
import { sendTeamOpen } from '../../state/live-resources/team-open';
import {
  clearTeamMemberPin,
  closeTeamPanel,
  refreshTeam,
  setTeamEnabled,
} from '../../state/live-resources/team-status';
import { initialAppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { setServicesBase } from '../../state/store/services';
import { setWorkspacesBase } from '../../state/store/workspaces';
import * as core from './core-requests';
import { lockNow } from './lock';
import * as services from './services';
import { updateSettings } from './settings';
import * as workspaces from './workspaces';

/**
 * These ids are sent as they stand, so they need a form that the schemas accept.
 */
const FIRST = 'whatsapp-000001';
const SECOND = 'telegram-000002';
const WORKSPACE = 'ws-000001';
const TEAM = '0b8f0a1e-2f4b-4c8e-9a51-4a7f3a0d2c11';

/** Everything the shell can ask the core for. */
const requests: Array<() => unknown> = [
  () => updateSettings({ theme: 'dark', doNotDisturb: { enabled: true } }),
  () => services.addService({ type: 'whatsapp', name: 'Toko' }),
  () => services.updateService(FIRST, { workspaceId: WORKSPACE, muted: true }),
  () => services.removeService(FIRST),
  () => services.reorderServices([SECOND, FIRST]),
  () => services.activateServiceNow(FIRST),
  () => services.activateServiceNow(null),
  () => services.serviceAction('services:wake', FIRST),
  () => services.serviceAction('services:openCurrentExternal', FIRST),
  () => workspaces.addWorkspace({ name: 'Toko', icon: 'folder', color: '#10b981' }),
  () => workspaces.updateWorkspace(WORKSPACE, { muted: true }),
  () => workspaces.removeWorkspace(WORKSPACE, null),
  () => workspaces.activateWorkspace(WORKSPACE),
  () => lockNow(),
  () => unlockApp('123456'),
  () => unlockApp('123456', { alsoService: FIRST }),
  () => core.startFind('halo'),
  () => core.startFind('halo', { forward: false, findNext: true, matchCase: true }),
  () => core.stopFind('keepSelection'),
  () => core.downloadAction('showInFolder', 'dl-0123456789ab'),
  () => core.clearDownloads(),
  () => core.pairHub('ABCD-EFGH'),
  () => core.unpairHub(),
  () => core.reconnectHub(),
  () => core.clearActivity(),
  () => core.checkForUpdates(),
  () => core.installUpdate(),
  () => core.openInBrowser('https://example.com/'),
  () => core.relaunchApp(),
  () => setTeamEnabled(true),
  () => clearTeamMemberPin(TEAM),
  () => sendTeamOpen({ teamId: TEAM, view: 'inbox' }, true, '123456'),
  () => closeTeamPanel(),
  () => refreshTeam(),
];

test('the core takes the arguments of every request', () => {
  const refused: string[] = [];
  for (const send of requests) {
    // A new bridge for each call keeps requests of earlier entries out of the count below.
    const { waiting, request } = installManualBridge();
    useAppStore.setState(initialAppState({ userAgent: '', language: 'id' }, 0), true);
    // Without a configured lock, lockNow would only show a toast and send nothing, and the count
    // below would be 0.
    useAppStore.setState(({ lock }) => ({ lock: { ...lock, configured: true } }));
    setServicesBase([{ id: FIRST }, { id: SECOND }] as ServiceInstance[]);
    setWorkspacesBase([{ id: WORKSPACE }] as Workspace[]);
    // Not awaited, because no answer will come. An action must therefore send its request before
    // its first pause, or nothing is waiting on the next line.
    void send();
    // The message is the source text of the arrow function, which shows the entry at fault. A
    // second request sent at once fails here too.
    assert.equal(waiting().length, 1, String(send));
    const { channel, args } = request(waiting()[0]!);
    const { issues } = safeParse(INVOKE_ARG_SCHEMAS[channel], args);
    // Only the first issue of a request is noted, together with the arguments that were sent.
    if (issues) refused.push(`${channel} ${JSON.stringify(args)}: ${issues[0].message}`);
  }
  assert.deepEqual(refused, []);
});
