// What the main window's page may still ask for while the application is locked. Each message says so where it is named.
import { type InvokeChannel, NOTICES, REQUESTS_BY_FEATURE, type SendChannel } from '../../../shared/bridge/ui-messages';

const ALWAYS: ReadonlySet<InvokeChannel> = new Set(Object.values(REQUESTS_BY_FEATURE).flatMap(({ always }) => always));
const SEND_CHANNELS_DENIED_WHILE_LOCKED: ReadonlySet<SendChannel> = new Set(NOTICES.unlocked);

export function allowedWhileLocked(channel: InvokeChannel, args: readonly unknown[]): boolean {
  if (channel === 'view:setOverlay') return args[0] === false; // closing it
  if (channel === 'liveView:pauseRemote') return args[1] === true; // pausing, not going on
  return ALWAYS.has(channel);
}

export const allowedSendWhileLocked = (channel: SendChannel): boolean =>
  !SEND_CHANNELS_DENIED_WHILE_LOCKED.has(channel);
