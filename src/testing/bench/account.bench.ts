// A signed-in start waits for no server: it takes as long with one that never answers.
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { type Figure, median } from './figure';
import { startMeasuredSite, toServices } from './sites';

const STARTS = 5;

export async function measure(): Promise<Figure[]> {
  const site = await startMeasuredSite('still', 0);
  const environment = { HV_TEST_ACCOUNT_GATE: '1' }; // no splash, whose fixed time would hide a difference
  const application = await startApplication({ server: 'own', services: toServices([site]), environment });

  async function time(isSilent: boolean) {
    await application.quit();
    const endSilence = isSilent ? application.server.server.mischief.answer(/^\//, 'silence') : () => {};
    const startedAt = performance.now();
    application.launch();
    await until(() => site.lastAt('/painted') > startedAt, 'the painted page', 90_000);
    endSilence();
    return site.lastAt('/painted') - startedAt;
  }

  try {
    await application.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
    await application.server.link();
    delete application.environment['HV_BROWSER'];
    const [silent, usual]: [number[], number[]] = [[], []];
    for (let count = 0; count < STARTS; count++) {
      silent.push(await time(true));
      usual.push(await time(false));
    }
    const beside = { browsers: median(usual), besideName: 'answering', aim: '1.1 times' };
    return [{ name: 'start to a painted service, silent server', unit: 'ms', ours: median(silent), ...beside }];
  } finally {
    await application.stop();
    site.stop();
  }
}
