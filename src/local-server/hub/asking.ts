// Gives a command for somebody who waits for its outcome: an assistant, or a person at the dashboard.
import { isDeepStrictEqual } from 'node:util';
import { type Clock, SECOND_MS } from '../frame/clock';
import type { Commands, Order } from './commands';
import { HUB_OUTCOMES, type Outcome } from './outcome';

/** Long enough for a desktop to come back after a restart of the hub. */
export const CONNECT_WAIT_MS = 12 * SECOND_MS;

export function createAsking(clock: Clock, commands: Commands) {
  /**
   * The dashboard gives no second message before it has heard of the first, so the same one again means that it lost the
   * connection. Only we can know that. Of assistants, which do ask twice, the desktop recognises the same message.
   */
  function sameSendUnderWay(order: Order) {
    if (order.type !== 'message.send' || order.origin === 'ai') return undefined;
    const asStored = JSON.parse(JSON.stringify(order));
    return commands.waitingFor(order.deviceId).find((command) => isDeepStrictEqual(command.order, asStored))?.id;
  }

  /** The signal tells that nobody waits for the outcome any more. */
  return async function ask(order: Order, signal?: AbortSignal): Promise<Outcome> {
    if (signal?.aborted) return HUB_OUTCOMES.takenBack;
    const id = sameSendUnderWay(order) ?? commands.give(order);
    const cancel = clock.after(CONNECT_WAIT_MS, () => commands.withdraw(id));
    const abandon = () => commands.abandon(id);
    signal?.addEventListener('abort', abandon);
    return commands.outcomeOf(id).finally(() => {
      cancel();
      signal?.removeEventListener('abort', abandon);
    });
  };
}
