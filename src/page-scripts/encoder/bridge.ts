// The object through which the encoder page talks to the core. It knows its own channels, and no others.
import { ipcChannel } from '../../shared/bridge/ui-messages';
import type { PageHost } from '../../shared/services/page-host';
import {
  LIVE_VIEW_ENC_EVENT_CHANNELS,
  LIVE_VIEW_ENC_SEND_CHANNELS,
} from '../../shared/sharing/live-view-encoder-channels';
import type { EncoderBridge } from '../../shared/sharing/live-view-encoder-messages';

function wireName(known: readonly string[], channel: string) {
  if (!known.includes(channel)) throw new Error(`saluran tidak dikenal: ${String(channel)}`);
  return ipcChannel(channel);
}

export const createEncoderBridge = (host: Pick<PageHost, 'send' | 'onMessage'>) =>
  Object.freeze<EncoderBridge>({
    on(channel, listener) {
      const name = wireName(LIVE_VIEW_ENC_EVENT_CHANNELS, channel);
      if (typeof listener !== 'function') throw new TypeError('listener wajib fungsi');
      return host.onMessage(name, listener);
    },
    send: (...[channel, payload]) => host.send(wireName(LIVE_VIEW_ENC_SEND_CHANNELS, channel), [payload]),
  });
