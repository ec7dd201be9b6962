// What the main window's page may still ask for while the application is locked: enough to show the lock, to open it,
// and to stop what others see of this computer. Everything else waits.
import type { InvokeChannel, SendChannel } from '../../../shared/bridge/ui-messages';

const REFUSED: ReadonlySet<InvokeChannel> = new Set([
  'lock:setServiceLocked',
  'lock:setBiometric',
  'lock:unlockService',
  'services:openCurrentExternal',
] as const);

const ALLOWED: ReadonlySet<InvokeChannel> = new Set([
  'app:quit',
  'view:switchDone',
  'find:stop',
  'liveView:stop',
  'screenShare:stop',
] as const);
const ALLOWED_FAMILIES = /^(lock|window|privacyScreen):/;
const READS_STATE = /:(get|list|status|states|statuses|catalog|info|active|stats|isMaximized)$/;

export function isAllowedWhileLocked(channel: InvokeChannel, args: readonly unknown[]): boolean {
  if (REFUSED.has(channel)) return false;
  if (channel === 'view:setOverlay') return args[0] === false; // closing it
  if (channel === 'liveView:pauseRemote') return args[1] === true; // pausing, not going on
  return ALLOWED.has(channel) || ALLOWED_FAMILIES.test(channel) || READS_STATE.test(channel);
}

export const isNoticeAllowedWhileLocked = (channel: SendChannel): boolean =>
  channel !== 'view:prefetchSnapshot' && channel !== 'view:typeThrough';
