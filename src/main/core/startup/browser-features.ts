// Windows: Chromium takes a covered window for one that nobody sees, and then pictures of its pages stay empty.
import type { App } from '../../../host/api';

const SWITCH = 'disable-features';
const OCCLUSION = 'CalculateNativeWinOcclusion';

export function withoutOcclusion(disabledFeatures: string): string {
  const others = disabledFeatures.split(',').map((name) => name.trim());
  return [...others.filter((name) => name !== '' && name !== OCCLUSION), OCCLUSION].join(',');
}

type Environment = Readonly<Record<string, string | undefined>>;

/** Answers whether it changed anything; HV_WIN_OCCLUSION=1 keeps the browser's own way. */
export function turnOffOcclusion(
  app: Pick<App, 'platform' | 'browserSwitch' | 'setBrowserSwitch'>,
  environment: Environment,
): boolean {
  if (app.platform !== 'win32' || environment['HV_WIN_OCCLUSION'] === '1') return false;
  app.setBrowserSwitch(SWITCH, withoutOcclusion(app.browserSwitch(SWITCH)));
  return true;
}

/** The local server's relay for live view is on loopback. A computer without a network would find no way to it. */
export function allowLocalRelay(
  app: Pick<App, 'isPackaged' | 'setBrowserSwitch'>,
  environment: Environment,
  hasOwnServer: boolean,
) {
  const isLocal = URL.parse(environment['HV_HUB_URL'] ?? '')?.hostname === '127.0.0.1';
  if (hasOwnServer || (isLocal && !app.isPackaged)) app.setBrowserSwitch('allow-loopback-in-peer-connection');
}
