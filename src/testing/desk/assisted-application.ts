// The whole application as a newcomer sets it up for an assistant: with its own server, and both practice pages.
import type { AiPermissions } from '../../shared/services/service';
import { connectAssistant } from '../fixtures/test-assistant';
import { PRACTICE_SERVICES } from '../practice-pages/practice-by-hand';
import { startPracticePages } from '../practice-pages/practice-pages';
import { type ApplicationSetup, startApplication } from './application';
import { until } from './private-desktop';

const MAY_READ: AiPermissions = { read: true, send: false };

export type AssistedApplication = Awaited<ReturnType<typeof startAssistedApplication>>;
export type LinkedApplication = Awaited<ReturnType<typeof startLinkedApplication>>;
export const [WHATSAPP, TELEGRAM] = PRACTICE_SERVICES;

type Setup = Pick<ApplicationSetup, 'settings' | 'environment' | 'browserSwitches'> & {
  /** More services of the catalog, each with the address that it opens. */
  others?: ReadonlyArray<{ id: string; type: string; name: string; url: string }>;
};

/** The gate is still up, and nothing is allowed yet. */
export async function startAssistedApplication({ environment, others = [], ...setup }: Setup = {}) {
  const pages = await startPracticePages();
  const app = await startApplication({
    ...setup,
    server: 'own',
    services: [...PRACTICE_SERVICES, ...others.map(({ url, ...service }) => service)],
    serviceUrls: {
      whatsapp: pages.whatsapp.url,
      telegram: pages.telegram.url,
      ...Object.fromEntries(others.map(({ type, url }) => [type, url])),
    },
    environment: { HV_TEST_ACCOUNT_GATE: '1', ...environment },
  }).catch(async (error) => {
    await pages.stop();
    throw error;
  });
  const rig = app.server;

  return {
    app,
    pages,
    /** The one click. The hub pairs by itself. */
    async passGate() {
      await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
      await app.ui.getByTestId('account-gate').waitFor({ state: 'detached' });
      await rig.link();
    },
    /** Switches Read and Send on for the assistant and the dashboard, and accepts WhatsApp's risk. */
    async allow({ id, type }: (typeof PRACTICE_SERVICES)[number]) {
      const { ui } = app;
      await ui.locator(`[data-service-id="${id}"]`).click({ button: 'right' });
      await ui.getByRole('menuitem', { name: /settings/i }).click();
      const dialog = ui.getByTestId('service-settings');
      await dialog.getByRole('tab', { name: 'AI', exact: true }).click();
      for (const name of ['Read', 'Send']) {
        const switches = dialog.getByRole('switch', { name: new RegExp(`^${name}`) });
        await switches.first().click();
        if (name === 'Send' && type === 'whatsapp') {
          const consent = ui.getByTestId('sendguard-consent-dialog');
          await consent.getByRole('checkbox').click();
          await consent.getByRole('button', { name: 'Accept' }).click();
          await consent.waitFor({ state: 'detached' });
        }
        if (!(await switches.last().isChecked())) await switches.last().click();
      }
      await dialog.getByRole('button', { name: 'Done' }).click();
      await dialog.waitFor({ state: 'detached' });
    },
    switchWebControlOn: () => app.ui.evaluate("window.hv.invoke('account:setWebControl', true)"),
    connectAssistant() {
      const [owner] = rig.server.accounts.list();
      return connectAssistant(rig.origin, rig.server.assistantTokens.make(owner!.id).token);
    },
    stop: () => app.stop().finally(pages.stop),
  };
}

/** The same without the clicks: signed in and linked, and the assistant and the dashboard may read both services. */
export async function startLinkedApplication({ environment, ...setup }: Setup = {}) {
  const desk = await startAssistedApplication({
    ...setup,
    environment: { HV_TEST_ACCOUNT_GATE: undefined, ...environment },
  });
  const { app } = desk;
  /** A request of the window's page. */
  const invoke = (...call: unknown[]) => app.ui.evaluate(`hv.invoke(...${JSON.stringify(call)})`);
  const hub = () => app.server.server.hub;

  try {
    await invoke('account:loginStart');
    await until(() => hub().links.list().length > 0, 'the link to the hub', 60_000);
    await desk.switchWebControlOn();
    for (const { id } of PRACTICE_SERVICES) await invoke('services:update', id, { ai: MAY_READ, web: MAY_READ });
  } catch (error) {
    const log = app.log();
    await desk.stop();
    throw new Error(`The application was never linked:\n${log}`, { cause: error });
  }

  const deviceId = hub().links.list()[0]!.device.id;
  return {
    ...desk,
    invoke,
    inventory: () => hub().inventories.of(deviceId),
    /** Holds a lease until the answer is called. */
    watch: (serviceId: string) => hub().inboxes.watch(deviceId, serviceId),
    copyOf: (serviceId: string) => hub().inboxes.copyOf(deviceId, serviceId),
  };
}
