// Gives one of the person's computers a command. A refusal of the desktop is thrown like any other.
import type { HubCommandType } from '../../../../shared/assistant/command-types';
import type { CommandAnswer } from '../../contract';
import { ask, Refused } from '../server';

/** `account` is a service's id. */
export type Target = { deviceId: string; account?: string };

export async function command<Result>(target: Target, type: HubCommandType, payload: object = {}) {
  const order = { id: crypto.randomUUID(), ...target, type, payload };
  const answer = await ask<CommandAnswer<Result>>('commands', order).catch((error) => {
    // Without the server's answer nobody knows how far a message got.
    const isUnknown = !(error instanceof Refused) || ['unreachable', 'internal'].includes(error.code);
    throw isUnknown && type === 'message.send' ? new Refused('unreachable', '', true) : error;
  });
  if (!answer.ok) throw new Refused(answer.error.code, answer.error.message, answer.maybeSent);
  return answer.result;
}
