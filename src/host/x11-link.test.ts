import { expect, onTestFinished, test } from 'vitest';
import { hasProgram, startPrivateDesktop } from '../testing/desk/private-desktop';
import { X11Link } from './x11-link';

test.skipIf(!hasProgram('Xvfb'))('a display that failed once is asked again', async () => {
  const desktop = await startPrivateDesktop();
  onTestFinished(() => desktop.stop());
  const environment = { ...desktop.environment, XAUTHORITY: '/dev/null', DISPLAY: ':65000' };
  const link = new X11Link({ environment });
  await expect(link.finish()).rejects.toThrow();
  await desktop.startScreen();
  environment.DISPLAY = desktop.environment['DISPLAY']!;
  await link.finish();
  link.close();
});
