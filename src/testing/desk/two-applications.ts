// Two whole applications on computers of their own, signed in to one account on one local server.
import { startTestServer } from '../fixtures/test-server';
import { type Application, type ApplicationSetup, startApplication } from './application';
import { until } from './private-desktop';

type Setup = Omit<ApplicationSetup, 'server' | 'isAttached'>;

/** Asks the core as the window's page does. */
export const invoke = <Answer = unknown>({ ui }: Pick<Application, 'ui'>, channel: string, ...values: unknown[]) =>
  ui.evaluate<Answer>(`window.hv.invoke(...${JSON.stringify([channel, ...values])})`);

/** Signs in, with the code allowed on the portal, and waits until the hub has this computer's link. */
export async function signInAs(app: Application, accountId: string): Promise<void> {
  const before = app.opened().length;
  await invoke(app, 'account:loginStart');
  const address = await until(() => app.opened()[before], 'the page that allows the code');
  app.server.server.deviceCodes.approve(new URL(address).searchParams.get('code')!, accountId);
  const isLinked = async () => {
    const { connection } = await invoke<{ connection: string }>(app, 'hub:status');
    return connection === 'connected' || connection === 'paused';
  };
  await until(isLinked, 'the link to the hub', 60_000);
}

/** For two accounts, make a second one on the server and call `signInAs` with it. */
export async function startTwoApplications(firstSetup: Setup = {}, secondSetup: Setup = {}) {
  const rig = await startTestServer();
  const started = await Promise.allSettled(
    [firstSetup, secondSetup].map((setup) => startApplication({ ...setup, server: rig })),
  );
  const apps = started.flatMap((outcome) => (outcome.status === 'fulfilled' ? outcome.value : []));

  async function stop() {
    await Promise.all(apps.map((app) => app.stop()));
    await rig.stop();
  }

  try {
    for (const outcome of started) if (outcome.status === 'rejected') throw outcome.reason;
    await Promise.all(apps.map((app) => signInAs(app, rig.account().id)));
  } catch (error) {
    await stop();
    throw error;
  }
  return { first: apps[0]!, second: apps[1]!, rig, stop };
}
