// A newcomer signs up in the browser before the application ever signed in, and later takes its folder, without the
// server's, to another computer. There is one account each time, and the service is there.
import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type Application, prepareApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { call } from '../fixtures/scripted-desktop';
import { startSite } from '../fixtures/test-sites';

const EMAIL = 'sari@example.org';
/** As an earlier server has made its account, with an id that no other server comes to. */
const FORMER_OWNER = 'A'.repeat(43);

test('one account and all services, also on a new computer', { timeout: 240_000 }, async () => {
  const site = await startSite('Mail');
  onTestFinished(site.stop);
  const services = [{ id: 'custom-00000a', type: 'custom', url: site.url }] as const;

  async function startComputer(files?: string) {
    const app = await prepareApplication({ server: 'own', services, environment: { HV_E2E: undefined } });
    onTestFinished(app.stop);
    if (files) {
      rmSync(app.userData, { recursive: true });
      cpSync(files, app.userData, { recursive: true });
    }
    site.loads.length = 0;
    const starting = app.start();
    if (files) {
      const box = await app.findWindow('Your sign-ins are in another keyring');
      await app.xdotool('windowfocus', '--sync', box, 'key', 'Tab', 'key', 'Return'); // to open it all the same
    }
    await starting;
    return app;
  }
  const press = (app: Application, name: string | RegExp) => app.ui.getByRole('button', { name }).click();
  const emails = ({ server }: Application) => server.server.accounts.list().map(({ email }) => email);
  const arrive = async ({ server }: Application) => {
    await until(() => site.loads.length > 0, 'the service', 60_000);
    await until(() => server.server.hub.links.list().length === 1, 'the link to the hub', 60_000);
  };

  const first = await startComputer();
  await press(first, 'Sign up for free');
  const signUpPage = await until(() => first.opened()[0], 'the page for signing up');
  const profile = { email: EMAIL, name: 'Sari', locale: 'en', password: 'correct horse battery' };
  const { headers, json } = await call(new URL(signUpPage).origin, '/web/sign-up', { body: profile });
  await press(first, 'Sign in with your browser');
  const allowPage = new URL(await until(() => first.opened()[1], 'the page that allows the code'));
  await call(allowPage.origin, `/web/device-codes/${allowPage.searchParams.get('code')}`, {
    body: { isAllowed: true },
    headers: { Cookie: headers.get('Set-Cookie')!.split(';')[0]!, 'X-HV-Session': json.key },
  });
  await arrive(first);
  expect(emails(first)).toEqual([EMAIL]);
  await first.quit();

  const second = await startComputer(first.userData);
  await press(second, 'Try again');
  await arrive(second);
  expect(emails(second)).toEqual(['owner@localhost']);
  await second.quit();

  const ownerFile = join(second.userData, 'owner.json');
  writeFileSync(ownerFile, JSON.stringify({ ...JSON.parse(readFileSync(ownerFile, 'utf8')), owner: FORMER_OWNER }));
  const third = await startComputer(second.userData);
  await press(third, 'Try again');
  await press(third, /^This data is mine/);
  await arrive(third);
  expect(emails(third)).toEqual(['owner@localhost']);
});
