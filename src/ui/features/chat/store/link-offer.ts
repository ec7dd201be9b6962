// The code with which this computer is linked to the account from another device. While it waits, each change of the
// account's state begins a new generation, so answers are judged by the slot alone.
import type { HvChatResult } from '../../../../shared/chat/chat-result';
import { chatState, type LinkOffer, setChatState } from './chat-store';
import { invokeActive, invokeForSlot } from './requests';

const underWay = new Map<string, Promise<HvChatResult<LinkOffer>>>();

export function startLinkOffer(label: string): Promise<HvChatResult<LinkOffer>> {
  const { slot } = chatState();
  const running = slot === null ? undefined : underWay.get(slot);
  if (running) return running;
  const request = ask(slot, label);
  if (slot !== null) underWay.set(slot, request);
  return request;
}

async function ask(slot: string | null, label: string) {
  const answer = await invokeForSlot(slot, 'linkStartNew', label);
  if (slot !== null) underWay.delete(slot);
  if (answer.ok && chatState().slot === slot) setChatState({ linkOffer: answer.value });
  return answer;
}

/** False when it is too late: the other device has approved, and this one is being registered. */
export async function cancelLinkOffer(): Promise<boolean> {
  setChatState({ linkOffer: null });
  const answer = await invokeActive('linkCancel');
  return answer.ok || answer.error !== 'busy' || answer.detail !== 'link_registering';
}
