// How the chat screens ask the core. Nothing here throws: a request that the core refuses answers "unavailable".
import type { Answer, CallArguments } from '../../../../shared/bridge/message-types';
import type { RequestOf } from '../../../../shared/bridge/ui-messages';
import type { HvChatFailure, HvChatResult } from '../../../../shared/chat/chat-result';
import { getBridge } from '../../../state/bridge/bridge';
import { chatState } from './chat-store';

type SessionChannel = RequestOf<'chatSession'>;
/**
 * Channels whose answer is not an HvChatResult map to never and drop out of the union.
 */
type ResultChannel = {
  [Channel in SessionChannel]: Answer<Channel> extends HvChatResult<unknown> ? Channel : never;
}[SessionChannel];

/** The requests of one account, by what stands behind "hvchat:". */
export type ChatOperation = ResultChannel extends `hvchat:${infer Name}` ? Name : never;
type ChannelOf<Operation extends ChatOperation> = Extract<ResultChannel, `hvchat:${Operation}`>;
/**
 * Cuts off the leading slot, which invokeForSlot puts in itself.
 */
export type OperationArguments<Operation extends ChatOperation> =
  CallArguments<ChannelOf<Operation>> extends readonly [string, ...infer Rest] ? Rest : never;
export type OperationValue<Operation extends ChatOperation> = Extract<
  Answer<ChannelOf<Operation>>,
  { ok: true }
>['value'];

/**
 * One object is handed to many callers, so it is frozen.
 */
export const UNAVAILABLE: HvChatFailure = Object.freeze({ ok: false, error: 'unavailable' });

export async function invokeForSlot<Operation extends ChatOperation>(
  slot: string | null,
  operation: Operation,
  ...args: OperationArguments<Operation>
): Promise<HvChatResult<OperationValue<Operation>>> {
  if (!slot) return UNAVAILABLE;
  // The channel name is put together at run time, so the cast gives up the bridge's types here.
  // Promise<never> fits the declared result; callers are checked by the generic signature alone.
  const invoke = getBridge().invoke as (channel: string, ...args: unknown[]) => Promise<never>;
  try {
    // The await has to stand inside the try: a bare return would let a rejection slip past the
    // catch.
    return await invoke(`hvchat:${operation}`, slot, ...args);
  } catch {
    return UNAVAILABLE;
  }
}

/**
 * The slot is read at the moment of the call. Code that waits first and must stay with its account
 * takes invokeForSlot with a slot it kept.
 */
export const invokeActive = <Operation extends ChatOperation>(
  operation: Operation,
  ...args: OperationArguments<Operation>
) => invokeForSlot(chatState().slot, operation, ...args);

/** Opens the account's security page in the browser. */
export async function openAccountSecurity(slot: string | null): Promise<Answer<'hvchat:openSecurity'>> {
  if (!slot) return UNAVAILABLE;
  // Stands in both for a rejected call and for a missing answer; "unavailable" is left for the
  // case without a slot.
  const failure: HvChatFailure = { ok: false, error: 'internal' };
  return getBridge()
    .invoke('hvchat:openSecurity', { slot })
    .then(
      (answer) => answer ?? failure,
      () => failure,
    );
}
