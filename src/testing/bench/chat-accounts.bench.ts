// Five chat accounts must not hold up the start: neither the window nor the chat of the account one is signed in to.
import { type Application, startApplication } from '../desk/application';
import { chatOf } from '../desk/chatting';
import { until } from '../desk/private-desktop';
import { type Figure, median } from './figure';

const STARTS = 5;
const EXTRAS = ['Sari', 'Dewi', 'Made', 'Putu'];

async function addAccounts(app: Application, names: readonly string[]) {
  const chat = chatOf(app);
  await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
  await chat.enrol(await chat.own(), 'Budi');
  for (const [place, name] of names.entries()) {
    const id = chat.invite(name);
    const { userCode } = await chat.ok('hvchat:addAccountStart', null);
    app.server.server.deviceCodes.approve(userCode, id);
    const { slot } = await until(async () => (await chat.accounts())[place + 1], name);
    await chat.enrol(slot, name);
  }
}

/** By the application's own log, whose lines begin with the time. */
async function timeStart(app: Application) {
  await app.quit();
  const before = app.log().length;
  const startedAt = Date.now();
  app.launch();
  const timeOf = async (event: RegExp) => {
    const line = await until(
      () =>
        app
          .log()
          .slice(before)
          .split('\n')
          .find((text) => event.test(text)),
      `${event}`,
    );
    return Date.parse(line.split(' ', 1)[0]!) - startedAt;
  };
  return { window: await timeOf(/jendela tampil/), chat: await timeOf(/hvchat:utama\].*"phase":"ready"/) };
}

export async function measure(): Promise<Figure[]> {
  const times = [EXTRAS, []].map(() => ({ window: [] as number[], chat: [] as number[] }));
  const apps: Application[] = [];
  try {
    for (const names of [EXTRAS, []]) {
      const app = await startApplication({ server: 'own', environment: { HV_E2E: undefined } });
      apps.push(app);
      await addAccounts(app, names);
    }
    for (let turn = 0; turn < STARTS; turn++) {
      for (const [place, app] of apps.entries()) {
        const { window, chat } = await timeStart(app);
        times[place]!.window.push(window);
        times[place]!.chat.push(chat);
        await app.quit();
      }
    }
  } finally {
    await Promise.all(apps.map((app) => app.stop()));
  }
  const [five, one] = times;
  const figure = (name: string, key: 'window' | 'chat', aim: string) => ({
    name,
    unit: 'ms',
    ours: median(five![key]),
    browsers: median(one![key]),
    besideName: 'with one',
    aim,
  });
  return [
    figure('the window with five chat accounts', 'window', '1.1 times'),
    figure('the first chat account ready beside four', 'chat', '1.2 times'),
  ];
}
