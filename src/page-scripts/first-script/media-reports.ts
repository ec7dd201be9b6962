// Sends what the page reports of its media no faster than the core takes it. What waits is brought up to date meanwhile.

import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import { SCREEN_SHARE_LIMITS } from '../../shared/sharing/call-contract';
import { createRateLimit } from './rate-limit';

/** A little longer than the second in which the core counts, since messages may arrive closer together. */
const rateWindowMs = 1_100;
const TRY_AGAIN_MS = 100;

export function createMediaReports(send: (message: ServiceMediaMessage) => void) {
  const maySend = createRateLimit(SCREEN_SHARE_LIMITS.svcMediaPerSecond, rateWindowMs);
  let waiting: ServiceMediaMessage[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  function flush() {
    timer = undefined;
    while (waiting.length > 0 && maySend()) send(waiting.shift()!);
    if (waiting.length > 0) timer = setTimeout(flush, TRY_AGAIN_MS);
  }

  return (message: ServiceMediaMessage) => {
    waiting = [...waiting.filter(({ k }) => k !== message.k), message];
    if (timer === undefined) flush();
  };
}
