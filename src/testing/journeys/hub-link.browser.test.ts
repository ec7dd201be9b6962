// A person in an office, behind a proxy and the company's own authority, pairs by a code and sees what becomes of the link.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { TOKEN_PREFIXES } from '../../shared/base/token-prefixes';
import { prepareApplication } from '../desk/application';
import { makeCertificate, startTestProxy, startTlsFront } from '../fixtures/test-gateways';

const SOCKET = '/v1/device/ws';
const TWO_STARTS = { timeout: 300_000 };

test('pairs through a proxy, keeps the token sealed, and tells each end of the link', TWO_STARTS, async () => {
  const app = await prepareApplication({ server: 'own' });
  onTestFinished(app.stop);
  const rig = app.server;
  const certificate = makeCertificate('DNS:hub.test');
  const [front, proxy] = await Promise.all([startTlsFront(rig.server.port, certificate), startTestProxy()]);
  onTestFinished(front.stop);
  onTestFinished(proxy.stop);
  const host = `hub.test:${front.port}`;
  const authority = join(app.desktop.folder, 'authority.pem');
  writeFileSync(authority, certificate.cert);
  rig.server.allowHost(host);
  Object.assign(app.environment, {
    HV_HUB_URL: `https://${host}`,
    HV_IT_CA: authority,
    https_proxy: `http://127.0.0.1:${proxy.port}`,
  });

  const sheet = () => app.ui.getByTestId('settings');
  const press = (name: string) => sheet().getByRole('button', { name, exact: true }).click();
  const shows = (text: string | RegExp) => sheet().getByText(text).first().waitFor();
  const isConnected = () =>
    sheet()
      .getByRole('status')
      .filter({ hasText: /^Server connected/ })
      .waitFor();
  async function openAiPage() {
    await app.ui.getByTestId('sidebar-settings').click();
    await sheet().getByRole('tab', { name: /^AI/ }).first().click();
  }

  await app.start();
  await openAiPage();
  await sheet().getByLabel('Pairing code').fill(rig.server.hub.pairing.makeCode(rig.account().id).code);
  await app.ui.keyboard.press('Enter');
  await press('Done');
  await isConnected();
  expect(await rig.command('service.list')).toMatchObject({ ok: true });

  const first = await rig.link();
  await app.restart();
  expect(await first.closed).toEqual({ code: 1_000, reason: 'app quit' });
  await openAiPage();
  await isConnected();
  const withToken = readdirSync(app.userData, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => existsWith(path, new RegExp(`${TOKEN_PREFIXES.hubDevice}[\\w-]{43}`)));
  expect(withToken).toEqual([]);

  // Each of these stays until the person acts.
  (await rig.link()).close(1_008, 'protocol error: ack');
  await shows('due to a protocol violation');
  rig.server.mischief.answer(SOCKET, { status: 429, retryAfterS: 600 }, 1);
  await press('Reconnect');
  await shows(/too often\. Retrying in 60\d seconds/);
  if (process.env['HV_PICTURES']) writeFileSync(join(process.env['HV_PICTURES'], 'hub-link.png'), await app.picture());
  const mend = rig.server.mischief.answer(SOCKET, { status: 503 });
  await press('Reconnect');
  await shows('HTTP 503');
  mend();
  await isConnected();

  (await rig.link()).close(4_001);
  await press('Take over here');
  await isConnected();
  rig.server.hub.devices.remove((await rig.link()).device.id);
  await shows(/was removed from your Halvana account/);
  await sheet().getByLabel('Pairing code').waitFor();
  expect(rig.faults).toEqual([]);
});

/** The running browser removes files of its own at any moment. */
function existsWith(path: string, pattern: RegExp): boolean {
  try {
    return pattern.test(readFileSync(path, 'latin1'));
  } catch {
    return false;
  }
}
