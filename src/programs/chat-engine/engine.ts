// The engine of one account, from `init` to its end.
import type { EngineMethod, EngineParams } from '../../shared/chat/engine-protocol';
import type { CorePipe } from './core-pipe';
import { assembleParts } from './engine-parts';
import { conversationMethods } from './methods/conversation-methods';
import { deviceMethods } from './methods/device-methods';
import { messageMethods } from './methods/message-methods';
import type { Methods } from './methods/methods';
import { peopleMethods } from './methods/people-methods';

/**
 * The frozen handle that `startEngine` returns, with its identity, `call` and `stop`.
 */
export type Engine = ReturnType<typeof startEngine>;

const BEFORE_ENROLMENT: readonly EngineMethod[] = [
  'network.setProxy',
  'network.nudge',
  'status.read',
  'enroll.first',
  'identity.reset',
  'link.startNew',
  'link.cancel',
  'conversations.read',
];

export function startEngine(params: EngineParams<'init'>, core: CorePipe) {
  const parts = assembleParts(params, core);
  const { accountId, store, relay, steps, news, own, devices, outbox } = parts;
  const methods: Methods = {
    ...deviceMethods(parts),
    ...conversationMethods(parts),
    ...messageMethods(parts),
    ...peopleMethods(parts),
  };
  // Read once while starting: the `identity` handed out stays null after a first start without a
  // certificate, even if `enroll.first` succeeds later.
  const deviceId = own.get()?.certificate.deviceId;
  let wasConnected = false;

  relay.onWake(steps.askForRound);
  relay.onStateChange(() => {
    const isConnected = relay.state === 'connected';
    // State changes that do not cross the line between connected and not connected are dropped, so
    // waiting messages are announced once per crossing.
    if (isConnected === wasConnected) return;
    wasConnected = isConnected;
    if (isConnected) outbox.withdrawTyping();
    // They are "sending" or "queued" by the connection.
    for (const { conversationId, id } of outbox.waitingMessages()) news.message(conversationId, id);
  });
  // Only after `init` is answered.
  const starting = setImmediate(() => {
    // On the next turn of the event loop the caller already holds the returned object. At each
    // login, `own.resume` takes the account before `own.logIn` is awaited.
    devices.repeatAlerts();
    relay.start(async (account) => {
      own.resume(account);
      await own.logIn();
    });
  });

  return Object.freeze({
    identity: deviceId ? { account_id: accountId, device_id: deviceId } : null,
    call(method: keyof Methods, checkedParams: unknown) {
      // Outside the list above, `own.require` stands before the method, so that it never runs
      // without an enrolled identity.
      if (!BEFORE_ENROLMENT.includes(method)) own.require();
      return methods[method](checkedParams as never);
    },
    stop() {
      // When `stop` comes before that next turn, the relay is never started on a closed store.
      // Later, clearing has no effect.
      clearImmediate(starting);
      store.close();
    },
  });
}
