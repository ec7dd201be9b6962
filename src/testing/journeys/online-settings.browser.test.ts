// The AI page, a service's permissions and the account page, against the local server. No sign-in is required here, so
// the code field can be tried: a signed-in computer pairs by itself.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from '../desk/application';
import { checkScreen } from '../desk/try-page';
import { startTestServer } from '../fixtures/test-server';
import { startSite, type TestSite } from '../fixtures/test-sites';

let app: Application;
let site: TestSite;
beforeAll(async () => {
  site = await startSite('Chat');
  const services = [{ id: 'whatsapp-00000a', type: 'whatsapp', name: 'Shop' }];
  const server = await startTestServer(); // another computer's, so each code waits to be allowed
  app = await startApplication({ server, services, serviceUrls: { whatsapp: site.url } });
});
afterAll(() => Promise.all([app?.stop(), app?.server.stop(), site.stop()]));

const server = () => app.server.server;
const soon = (read: () => unknown) => expect.poll(read, { timeout: 30_000 });
const sees = (text: string | RegExp) => app.ui.getByText(text).first().waitFor();
const use = (role: 'button' | 'tab' | 'switch', name: string) =>
  app.ui.getByRole(role, { name, exact: true }).last().press('Enter');
const confirm = (name: string) => app.ui.getByRole('alertdialog').getByRole('button', { name }).click();
const storedService = () => app.readJson('services.json').services[0];

async function check(screen: string) {
  await checkScreen(app.ui, screen, ['[role=dialog]']);
  const folder = process.env['HV_PICTURES'];
  if (folder) writeFileSync(join(folder, `${screen}.png`), await app.picture());
}

test('a code pairs the computer, and what is then permitted reaches the hub', async () => {
  await app.ui.getByTestId('sidebar-settings').click();
  await use('tab', 'AI');
  await app.ui.getByLabel('Pairing code').fill('aaaaa bbbbb');
  await app.ui.keyboard.press('Enter');
  await sees('The code is wrong');

  const { code } = server().hub.pairing.makeCode(app.server.account().id);
  await app.ui.keyboard.press('Control+a');
  await app.ui.keyboard.type(`${code.toLowerCase()}\n`);
  await sees('What may the AI do?');
  await use('switch', 'Read · Shop');
  await check('consent');
  await use('button', 'Done');
  await sees('This app is linked to the Halvana server');
  expect(JSON.stringify(await app.server.command('service.list'))).toContain('whatsapp-00000a');
  await soon(storedService).toMatchObject({ ai: { read: true, send: false } });
});

test('the limits and the main switch are kept', async () => {
  await use('switch', 'AI control');
  await sees('until you turn AI control back on');
  await use('switch', 'AI control');
  await use('tab', 'Advanced');
  await app.ui.getByRole('slider').press('ArrowLeft');
  await app.ui.getByRole('textbox', { name: 'Per hour' }).fill('7');
  await app.ui.keyboard.press('Escape');
  await soon(() => app.readJson('settings.json').ai).toMatchObject({ enabled: true, sendPerMinute: 9, sendPerHour: 7 });
});

test('the service’s own tab leads to web control, which waits for an account', async () => {
  await app.ui.getByTestId('ai-read-chip').click();
  await sees('WhatsApp automated sending limits');
  await check('service');
  await use('button', 'Set it in Settings → Account');
  await sees('Sign in to your account first');
});

test('unpairing takes the permissions back', async () => {
  await use('tab', 'AI');
  await use('tab', 'Connection');
  await use('button', 'Unpair');
  await confirm('Unpair');
  await app.ui.getByLabel('Pairing code').waitFor();
  await soon(storedService).toMatchObject({ ai: { read: false } });
});

test('the account page signs in, shows notices, opens the portal, switches web control and signs out', async () => {
  const { id, email } = app.server.account();
  const words = { id: 'Halo', en: 'Hello from the server' };
  server().accounts.setNotices(id, [{ code: 'hello', severity: 'warning', title: words, body: words }]);
  await use('tab', 'Account');
  await use('tab', 'Profile');
  await use('button', 'Sign in with your browser');
  await soon(() => server().deviceCodes.pending()).toHaveLength(1);
  server().deviceCodes.approve(server().deviceCodes.pending()[0]!.userCode, id);
  await app.ui.getByTestId('settings').getByText(email).waitFor();
  await app.ui.getByTestId('settings').getByText(words.en).first().waitFor();
  await check('account');

  await use('button', 'Account security');
  await soon(() => new URL(app.opened().at(-1)!).pathname).toBe('/auth/handoff');

  await use('tab', 'Web control');
  await app.ui.getByRole('switch').press('Enter');
  await confirm('Turn on');
  await soon(storedService).toMatchObject({ web: { read: true, send: false } });

  await use('tab', 'Profile');
  await use('button', 'Sign out');
  await confirm('Sign out');
  await sees('Not signed in');
  await soon(() => server().logins.list(id)).toEqual([]);
});
