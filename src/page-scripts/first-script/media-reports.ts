// Sends what the page reports of its media no faster than the core takes it. What waits is brought up to date meanwhile.

import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import { SCREEN_SHARE_LIMITS } from '../../shared/sharing/call-contract';
import { createRateLimit } from './rate-limit';

/** A little longer than the second in which the core counts, since messages may arrive closer together. */
const WINDOW_MS = 1_100;
const TRY_AGAIN_MS = 100;
/** A page may ask for the screen as often as it likes; more than so many refused requests are not worth telling. */
const MAX_WAITING = 64;

const isState = ({ k }: ServiceMediaMessage) => k === 'tracks' || k === 'pc';
const isMinor = (message: ServiceMediaMessage) => message.k === 'gdm' || (message.k === 'gdm_result' && !message.ok);

export function createMediaReports(send: (message: ServiceMediaMessage) => void) {
  const maySend = createRateLimit(SCREEN_SHARE_LIMITS.svcMediaPerSecond, WINDOW_MS);
  let waiting: ServiceMediaMessage[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  function flush() {
    timer = undefined;
    while (waiting.length > 0 && maySend()) send(waiting.shift()!);
    if (waiting.length > 0) timer = setTimeout(flush, TRY_AGAIN_MS);
  }

  return (message: ServiceMediaMessage) => {
    if (isState(message)) waiting = waiting.filter(({ k }) => k !== message.k);
    else if (isMinor(message) && waiting.length >= MAX_WAITING) return;
    waiting.push(message);
    if (timer === undefined) flush();
  };
}
