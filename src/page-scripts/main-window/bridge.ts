// The object through which the main window's page talks to the core. Names that the core does not know are refused
// here, inside the page, and the page never holds the channel that carries the messages.

import type { Answer, Payload } from '../../shared/bridge/message-types';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import { EVENT_CHANNELS, INVOKE_CHANNELS, ipcChannel, SEND_CHANNELS } from '../../shared/bridge/ui-messages';
import type { PageHost } from '../../shared/services/page-host';

const unknownChannel = (channel: unknown) => new Error(`saluran tidak dikenal: ${String(channel)}`);

export function createUiBridge(host: Pick<PageHost, 'request' | 'send' | 'onMessage'>): UiBridge {
  const requests = new Set<unknown>(INVOKE_CHANNELS);
  const notices = new Set<unknown>(SEND_CHANNELS);
  const events = new Set<unknown>(EVENT_CHANNELS);

  return Object.freeze<UiBridge>({
    async invoke(name, ...args) {
      if (!requests.has(name)) throw unknownChannel(name);
      return (await host.request(ipcChannel(name), args)) as Answer<typeof name>;
    },
    send(name, ...args) {
      if (!notices.has(name)) throw unknownChannel(name);
      host.send(ipcChannel(name), args);
    },
    on(name, listener) {
      if (!events.has(name)) throw unknownChannel(name);
      // A function of its own for each call, so that ending one subscription leaves the others.
      return host.onMessage(ipcChannel(name), (payload) => listener(payload as Payload<typeof name>));
    },
  });
}
