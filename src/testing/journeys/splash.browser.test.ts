// What people see first: the splash, and then the window in its place.
import { PNG } from 'pngjs';
import { onTestFinished, test } from 'vitest';
import { SPLASH_SIZE } from '../../main/desktop/window/splash/splash-page';
import { prepareApplication } from '../desk/application';
import { until } from '../desk/private-desktop';

test('the splash shows the mark, and then gives way to the window', async () => {
  const environment = { HV_E2E_SPLASH: '1', HV_E2E_SPLASH_MIN_MS: '10000' };
  const app = await prepareApplication({ environment, isAttached: false, settings: { theme: 'dark' } });
  onTestFinished(app.stop);
  const look = async () => {
    const bytes = await app.picture();
    return bytes.length > 0 ? PNG.sync.read(bytes) : null;
  };
  const isMark = ({ data }: PNG, at: number) => data[at + 2]! > 200 && data[at + 1]! < 160;
  const showsMark = (picture: PNG | null) =>
    picture?.width === SPLASH_SIZE.width && picture.data.some((_, at) => at % 4 === 0 && isMark(picture, at));

  const started = app.start();
  await until(() => app.log().includes('layar pembuka tampil'), 'the splash', 60_000);
  await until(async () => showsMark(await look()), 'the mark', 10_000);
  await started;
  await until(async () => ((await look())?.width ?? 0) > SPLASH_SIZE.width, 'the window', 10_000);
});
