// An owner's and a member's whole application on one local server, and a browser in which both use the dashboard.
import type { Page } from 'playwright-core';
import { CONSENT_TEXT_VERSIONS } from '../../shared/assistant/automation-policy';
import { type Application, startApplication } from './application';
import { startLinkedApplication, WHATSAPP } from './assisted-application';
import { launchViewerBrowser } from './live-viewer';
import { until } from './private-desktop';
import { invoke, signInAs } from './two-applications';

export type TeamApplications = Awaited<ReturnType<typeof startTeamApplications>>;

/** The owner shares nothing yet, and nobody is in the team. */
export async function startTeamApplications() {
  const desk = await startLinkedApplication();
  const rig = desk.app.server;
  const browser = await launchViewerBrowser();
  const budi = rig.server.accounts.create({ email: 'budi@example.org', name: 'Budi' });
  let member: Application | undefined;

  async function stop() {
    await Promise.all([member?.stop(), browser.close()]);
    await desk.stop();
  }
  try {
    member = await startApplication({ server: rig, settings: { privacyScreen: { enabled: true } } });
    await signInAs(member, budi.id);
    const consent = { locale: 'en', textVersion: CONSENT_TEXT_VERSIONS.wa_send_risk, textSha256: 'a'.repeat(64) };
    await invoke(desk.app, 'sendGuard:consent', WHATSAPP.id, 'wa_send_risk', consent);
    await invoke(desk.app, 'services:update', WHATSAPP.id, { web: { read: true, send: true } });
  } catch (error) {
    await stop();
    throw error;
  }

  /** Each has cookies of its own. */
  async function openDashboard(accountId: string, path: string): Promise<Page> {
    const page = await browser.newPage({ viewport: { width: 1_280, height: 900 }, locale: 'en-US' });
    rig.server.accounts.change(accountId, { locale: 'en' });
    await page.goto(rig.server.handoffs.make(accountId, path).url);
    return page;
  }

  const ownerId = rig.server.accounts.list()[0]!.id;
  const teamId = () => rig.server.team.teams.ownedBy(ownerId)!.id;

  return {
    ...desk,
    rig,
    browser,
    teamId,
    /** Without the dashboard: somebody joins the team, and may do everything with WhatsApp. */
    share(memberId = budi.id) {
      const { teams, shares } = rig.server.team;
      teams.name(ownerId, 'Toko Sari');
      teams.join(teams.invite(teamId(), 'agent'), memberId);
      const { device } = rig.server.hub.links.list().find((link) => link.device.accountId === ownerId)!;
      const channel = { deviceId: device.id, account: WHATSAPP.id, service: WHATSAPP.type, name: WHATSAPP.name };
      shares.set(teamId(), memberId, { ...channel, read: true, send: true, liveView: 'control' });
    },
    owner: desk.app,
    member,
    budi,
    openDashboard,
    openOwnersPage: (path = '/tim') => openDashboard(ownerId, path),
    /** The page in the member's team panel. */
    panelPage: () =>
      until(
        () => member!.pages().find((page) => /\/devices\/|\?team=|\/login/.test(page.url())),
        'the page of the team panel',
      ),
    stop,
  };
}
