// Tells connected desktops that the configuration changed. They read the values from the account API.
import type { Configuration } from '../account/configuration';
import type { Logins } from '../account/logins';
import type { Inventories } from './inventories';
import type { Links } from './links';

export type HintsDeps = {
  links: Links;
  inventories: Pick<Inventories, 'handles'>;
  configuration: Pick<Configuration, 'onChange'>;
  logins: Pick<Logins, 'get'>;
};

export function sendConfigurationHints({ links, inventories, configuration, logins }: HintsDeps) {
  links.announce('config_changed');
  configuration.onChange((change) => {
    for (const link of links.list()) {
      if (change.scope === 'install' && logins.get(link.device.loginId ?? '')?.installId !== change.installId) continue;
      const hint = { type: 'config_changed', scope: change.scope, topics: change.topics, spread_ms: 0 };
      link.send(inventories.handles(link, 'config_changed') ? hint : { type: 'account_changed' });
    }
  });
}
