// The whole application as a newcomer sets it up for an assistant: with its own server, and both practice pages.
import { connectAssistant } from '../fixtures/test-assistant';
import { PRACTICE_SERVICES } from '../practice-pages/practice-by-hand';
import { startPracticePages } from '../practice-pages/practice-pages';
import { type ApplicationSetup, startApplication } from './application';

export type AssistedApplication = Awaited<ReturnType<typeof startAssistedApplication>>;
export const [WHATSAPP, TELEGRAM] = PRACTICE_SERVICES;

/** The gate is still up, and nothing is allowed yet. */
export async function startAssistedApplication({
  settings,
  environment,
}: Pick<ApplicationSetup, 'settings' | 'environment'> = {}) {
  const pages = await startPracticePages();
  const app = await startApplication({
    server: 'own',
    services: PRACTICE_SERVICES,
    settings,
    environment: { ...pages.environment, HV_TEST_ACCOUNT_GATE: '1', ...environment },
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
      await dialog.getByRole('tab', { name: 'AI & web' }).click();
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
    async stop() {
      await app.stop();
      await pages.stop();
    },
  };
}
