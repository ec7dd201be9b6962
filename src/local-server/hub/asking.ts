// Gives a command for somebody who waits for its outcome: an assistant, or a person at the dashboard.
import { isDeepStrictEqual } from 'node:util';
import { createEndings } from '../../shared/base/endings';
import type { Unsubscribe } from '../../shared/base/event';
import { type Clock, SECOND_MS } from '../frame/clock';
import type { Commands, Order } from './commands';
import type { Links } from './links';
import { HUB_OUTCOMES, type Outcome } from './outcome';

/** Long enough for a desktop to come back after a restart of the hub. */
const CONNECT_WAIT_MS = 12 * SECOND_MS;

/** A desktop's own word is better than ours, but it may never come back, and an assistant would wait for minutes. */
const AWAY_LIMIT_MS = 30 * SECOND_MS;

export type AskingDeps = { commands: Commands; links: Pick<Links, 'onUp' | 'onDown'> };

export function createAsking(clock: Clock, { commands, links }: AskingDeps) {
  function onLongAbsence(deviceId: string, giveUp: () => void): Unsubscribe {
    let cancel = () => {};
    return createEndings([
      links.onUp(({ device }) => device.id === deviceId && cancel()),
      links.onDown(({ device }) => {
        if (device.id === deviceId) cancel = clock.after(AWAY_LIMIT_MS, giveUp);
      }),
      () => cancel(),
    ]).endAll;
  }

  /**
   * The dashboard gives no second message before it has heard of the first, so the same one again means that it lost the
   * connection. Only we can know that. Of assistants, which do ask twice, the desktop recognises the same message.
   * A browser asks again by itself when a connection breaks, and then the id is the same, too: the message may have left.
   */
  function givenBefore({ id = '', ...order }: Order) {
    const asStored = JSON.parse(JSON.stringify(order));
    const isSend = order.type === 'message.send' && order.origin === 'web';
    const known = [commands.get(id), ...(isSend ? commands.waitingFor(order.deviceId) : [])];
    return known.find((command) => isDeepStrictEqual(command?.order, asStored))?.id;
  }

  /** The signal tells that nobody waits for the outcome any more. */
  return async function ask(order: Order, signal?: AbortSignal): Promise<Outcome> {
    if (signal?.aborted) return HUB_OUTCOMES.takenBack;
    const id = givenBefore(order) ?? commands.give(order);
    const cancel = clock.after(CONNECT_WAIT_MS, () => commands.withdraw(id));
    const abandon = () => commands.abandon(id);
    signal?.addEventListener('abort', abandon);
    let stopWatching = () => {};
    const absence = new Promise<Outcome>((resolve) => {
      if (order.origin !== 'ai') return;
      stopWatching = onLongAbsence(order.deviceId, () => {
        abandon();
        resolve(HUB_OUTCOMES.away);
      });
    });
    return Promise.race([commands.outcomeOf(id), absence]).finally(() => {
      cancel();
      stopWatching();
      signal?.removeEventListener('abort', abandon);
    });
  };
}
