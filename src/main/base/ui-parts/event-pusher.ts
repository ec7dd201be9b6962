// Sends events to the main window's page. What comes while there is no page is dropped: a page that boots asks for
// everything anyway.
import type { Page } from '../../../host/api';
import type { Payload } from '../../../shared/bridge/message-types';
import { type EventChannel, ipcChannel } from '../../../shared/bridge/ui-messages';

export type Push = <Channel extends EventChannel>(channel: Channel, payload: Payload<Channel>) => void;

export const createEventPusher =
  (page: () => Page | null): Push =>
  (channel, payload) => {
    const target = page();
    if (!target || target.isDestroyed || target.isCrashed) return;
    target.send(ipcChannel(channel), payload);
  };
