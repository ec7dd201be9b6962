// The account's own profile, privacy, blocks and devices, and what dialogs do with conversations.
import type { HvChatResult } from '../../../../shared/chat/chat-result';
import { type ChatData, chatState, setChatState } from './chat-store';
import { toastChatError } from './error-text';
import { currentToken, isStillCurrent } from './generation';
import { type ChatOperation, invokeActive, type OperationArguments, type OperationValue } from './requests';
import { revealConversation } from './selection';

/** A read that fails leaves what is known. */
const loader =
  <Operation extends 'readProfile' | 'readBlocks' | 'readDevices' | 'readPrivacy'>(
    operation: Operation,
    take: (value: OperationValue<Operation>) => Partial<ChatData>,
  ) =>
  async () => {
    // Taken before the request goes out: an answer that comes after the account has changed or
    // been locked no longer matches this token and is dropped. A failed read is dropped too,
    // without a toast.
    const token = currentToken();
    const answer = await invokeActive(operation, ...([] as unknown as OperationArguments<Operation>));
    if (answer.ok && isStillCurrent(token)) setChatState(take(answer.value));
  };

export const loadProfile = loader('readProfile', (profile) => ({ profile }));
export const loadBlocks = loader('readBlocks', ({ accounts }) => ({ blocks: accounts }));
export const loadDevices = loader('readDevices', ({ devices }) => ({ devices }));
export const loadPrivacy = loader('readPrivacy', (privacy) => ({ privacy }));

/** Shown at once; the answer corrects it. */
export async function setReadReceipts(on: boolean): Promise<boolean> {
  // What a failure puts back. It is null when privacy was never read, and then null returns.
  const before = chatState().privacy;
  const token = currentToken();
  setChatState({ privacy: { read_receipts: on } });
  const answer = await invokeActive('setPrivacy', { read_receipts: on });
  if (isStillCurrent(token)) {
    // The answer replaces the guess, so the value that stays is the one the core reports. The
    // toast sits inside the guard: once the account has changed, only the returned false tells of
    // a failure.
    setChatState({ privacy: answer.ok ? answer.value : before });
    if (!answer.ok) toastChatError(answer);
  }
  return answer.ok;
}

/** Shown at once. A failure is always told, since the dialog may be gone by then. */
export async function setDiscoverable(discoverable: boolean) {
  const before = chatState().profile;
  const token = currentToken();
  // Without a loaded profile there is nothing to spread the flag into, so the change shows only
  // when the answer brings the whole profile.
  if (before) setChatState({ profile: { ...before, discoverable } });
  const answer = await invokeActive('setDiscoverable', discoverable);
  // Stands before the check of the token, unlike in `setReadReceipts`, so that the failure is told
  // even when the profile on the screen is no longer this one.
  if (!answer.ok) toastChatError(answer);
  if (isStillCurrent(token)) setChatState({ profile: answer.ok ? answer.value : before });
}

/**
 * Not shown ahead of the answer: `blocks` changes only after a success, so there is nothing to
 * take back.
 */
export async function setAccountBlocked(accountId: string, blocked: boolean): Promise<boolean> {
  const token = currentToken();
  const answer = await invokeActive('setBlocked', accountId, blocked);
  if (!isStillCurrent(token)) return answer.ok;
  if (!answer.ok) {
    toastChatError(answer);
    return false;
  }
  // Works on the list as it is when the answer comes, so two changes that overlap both count.
  // Taking the id out first prevents duplicates: blocking b in [b, c] gives [c, b].
  setChatState(({ blocks }) => {
    const others = blocks.filter((id) => id !== accountId);
    return { blocks: blocked ? [...others, accountId] : others };
  });
  return true;
}

/**
 * Resolves only after the new conversation has been revealed. If the account changed meanwhile,
 * the result is still ok and holds the id, but nothing is opened.
 */
async function openCreated<Operation extends ChatOperation & ('createConversation' | 'recreateConversation')>(
  operation: Operation,
  ...args: OperationArguments<Operation>
): Promise<HvChatResult<string>> {
  const token = currentToken();
  const answer = (await invokeActive(operation, ...args)) as HvChatResult<{ conversation_id: string }>;
  if (!answer.ok) return answer;
  if (isStillCurrent(token)) await revealConversation(answer.value.conversation_id);
  return { ok: true, value: answer.value.conversation_id };
}

/**
 * An empty or absent title is left out of the request altogether, not sent as an empty string.
 */
export const startConversation = (kind: 'direct' | 'group', accounts: readonly string[], title?: string) =>
  openCreated('createConversation', { kind, accounts, ...(title && { title }) });

export const recreateGroup = (conversationId: string, leftOut: readonly string[]) =>
  openCreated('recreateConversation', conversationId, leftOut);

/**
 * Neither shows a toast nor touches the store; the caller has to handle a failed result.
 */
export const submitReport = (...report: OperationArguments<'sendReport'>) => invokeActive('sendReport', ...report);
