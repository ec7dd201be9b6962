// Gives a command for somebody who waits for its outcome: an assistant, or a person at the dashboard.
import { isDeepStrictEqual } from 'node:util';
import { type Clock, SECOND_MS } from '../frame/clock';
import type { Commands, Order } from './commands';
import type { Outcome } from './outcome';

/** Long enough for a desktop to come back after a restart of the hub. */
export const CONNECT_WAIT_MS = 12 * SECOND_MS;

export function createAsking(clock: Clock, commands: Commands) {
  /** A caller who lost patience or the connection and asks again must not send a message twice. */
  function sameSendUnderWay(order: Order) {
    if (order.type !== 'message.send') return undefined;
    const asStored = JSON.parse(JSON.stringify(order));
    return commands.waitingFor(order.deviceId).find((command) => isDeepStrictEqual(command.order, asStored))?.id;
  }

  return async function ask(order: Order): Promise<Outcome> {
    const id = sameSendUnderWay(order) ?? commands.give(order);
    const cancel = clock.after(CONNECT_WAIT_MS, () => commands.withdraw(id));
    return commands.outcomeOf(id).finally(cancel);
  };
}
