import { afterEach, beforeEach, expect, test } from 'vitest';
import { hasProgram, startPrivateDesktop } from '../testing/desk/private-desktop';
import { X11Link } from './x11-link';

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

test.skipIf(!hasProgram('Xvfb'))('a display that failed once is asked again', async () => {
  const environment = { ...desktop.environment, XAUTHORITY: '/dev/null', DISPLAY: ':65000' };
  const link = new X11Link({ environment });
  await expect(link.finish()).rejects.toThrow();
  await desktop.startScreen();
  environment.DISPLAY = desktop.environment['DISPLAY']!;
  await link.finish();
  link.close();
});
