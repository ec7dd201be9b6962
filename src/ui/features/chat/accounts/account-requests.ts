// Changes to the chat accounts of this computer, and what the user reads when one fails.
import type { Answer, CallArguments } from '../../../../shared/bridge/message-types';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { ADD_FAILURE_CODES, type HvChatAddFailure } from '../../../../shared/chat/hvchat-state';
import { displayLabel } from '../../../../shared/chat/label-check';
import { getBridge } from '../../../state/bridge/bridge';
import type { ChatTranslator } from '../../../texts/chat/chat-translator';
import { chatErrorText } from '../store/error-text';
import { UNAVAILABLE } from '../store/requests';

type AccountChannel =
  'hvchat:addAccountStart' | 'hvchat:removeAccount' | 'hvchat:setAccountPrefs' | 'hvchat:resetLocalData';

/** Never throws. */
export const invokeAccountRequest = <Channel extends AccountChannel>(
  channel: Channel,
  ...args: CallArguments<Channel>
): Promise<Answer<Channel> | HvChatFailure> =>
  getBridge()
    .invoke(channel, ...args)
    .then(
      (answer) => answer ?? UNAVAILABLE,
      () => UNAVAILABLE,
    );

const ACCOUNT_FAILURE_CODES = ['pin_required', 'pin_wrong', 'primary_account', 'not_signed_in'] as const;

/** `max`: how many accounts are allowed; `label`: which account was meant. */
export type ErrorFacts = { readonly max: number; readonly label: string | null };

export function addErrorText({ t }: ChatTranslator, code: HvChatAddFailure, { max, label }: ErrorFacts): string {
  return t(`accounts.err.${code}`, { n: max, label: displayLabel(label ?? '') });
}

export function accountErrorText(translator: ChatTranslator, failure: HvChatFailure, facts: ErrorFacts): string {
  const { error, detail } = failure;
  const addFailure = ADD_FAILURE_CODES.find((code) => code === detail);
  const accountFailure = ACCOUNT_FAILURE_CODES.find((code) => code === detail);
  if (error === 'forbidden' && addFailure) return addErrorText(translator, addFailure, facts);
  if (error === 'forbidden' && accountFailure) return translator.t(`accounts.err.${accountFailure}`);
  if (error === 'unavailable') return translator.t('accounts.err.unavailable');
  if (error === 'busy') return translator.t('accounts.err.slot_busy');
  return chatErrorText(translator, failure);
}

export const isPinProblem = ({ error, detail }: HvChatFailure) =>
  error === 'forbidden' && (detail === 'pin_wrong' || detail === 'pin_required');
