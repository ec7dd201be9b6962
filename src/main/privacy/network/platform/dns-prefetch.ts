// A name that a page only hints at must not be looked up: the lookup would not take the profile's route.
import type { App } from '../../../../host/api';

const SWITCH = 'blink-settings';
const SETTING = 'dnsPrefetchingEnabled';

export function withDnsPrefetchDisabled(settings: string): string {
  const entries = settings.split(',').map((entry) => entry.trim());
  const others = entries.filter((entry) => entry !== '' && entry.split('=')[0] !== SETTING);
  return [...others, `${SETTING}=false`].join(',');
}

/** Before the browser starts. */
export function disableDnsPrefetch(app: Pick<App, 'browserSwitch' | 'setBrowserSwitch'>): void {
  app.setBrowserSwitch(SWITCH, withDnsPrefetchDisabled(app.browserSwitch(SWITCH)));
}
