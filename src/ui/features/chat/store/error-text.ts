// What the user reads when something in the chat fails.
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { toast } from '../../../logic/toasts/toast-queue';
import { type ChatTranslator, getHvChatTranslator } from '../../../texts/chat/chat-translator';

type ErrorKey = Parameters<ChatTranslator['t']>[0];

const CHAT_ERROR_KEYS: Readonly<Record<string, ErrorKey>> = {
  not_ready: 'err.notReady',
  not_enrolled: 'err.notEnrolled',
  not_connected: 'err.notConnected',
  unknown_conversation: 'err.unknownConversation',
  conversation_blocked: 'err.conversationBlocked',
  conversation_broken: 'err.conversationBroken',
  left: 'err.left',
  forbidden: 'err.forbidden',
  rate_limited: 'err.rateLimited',
  quota_exceeded: 'err.quotaExceeded',
  too_large: 'err.tooLarge',
  no_key_packages: 'err.noKeyPackages',
  db_key_rejected: 'err.dbKeyRejected',
  identity_mismatch: 'err.identityMismatch',
  busy: 'err.busy',
  invalid_argument: 'err.invalidArgument',
  unavailable: 'err.unavailable',
  internal: 'err.internal',
  username_unavailable: 'err.usernameUnavailable',
  username_too_soon: 'err.usernameTooSoon',
  username_invalid: 'err.usernameInvalid',
  username_web_only: 'err.usernameWebOnly',
  display_name_required: 'err.displayNameRequired',
  display_name_invalid: 'err.displayNameInvalid',
  not_found: 'err.notFound',
  suspended: 'err.suspended',
  reset_not_ready: 'err.resetNotReady',
  reset_code_invalid: 'err.resetCodeInvalid',
  reset_already_issued: 'err.resetAlreadyIssued',
  email_required: 'err.emailRequired',
  beta_required: 'err.betaRequired',
  quota_closed: 'err.quotaClosed',
  beta_revoked: 'err.betaRevoked',
};

/** "Forbidden" says little without its detail. */
const FORBIDDEN_DETAIL_KEYS: Readonly<Record<string, ErrorKey>> = {
  remove_not_admin: 'err.removeNotAdmin',
  link_code_invalid: 'err.linkCodeInvalid',
  link_expired: 'err.linkExpired',
  fingerprint_mismatch: 'err.linkChanged',
  link_preview_required: 'err.linkRestart',
  link_already_used: 'err.linkAlreadyUsed',
  identity_mismatch: 'err.identityChangedAgain',
  aik_not_on_device: 'err.aikNotOnDevice',
  account_has_identity: 'onboard.accountHasDevice',
  reset_list_unavailable: 'err.resetListUnavailable',
  desktop_scope_chat: 'err.extraScope',
};

const own = <Value>(table: Readonly<Record<string, Value>>, key: string) =>
  Object.hasOwn(table, key) ? table[key] : undefined;

export function chatErrorText({ t, tp }: ChatTranslator, { error, detail = '', retryAfterMs = 0 }: HvChatFailure) {
  if (error === 'display_name_invalid' && detail === 'reserved_name') return t('err.displayNameReserved');
  const forbidden = error === 'forbidden' ? own(FORBIDDEN_DETAIL_KEYS, detail) : undefined;
  if (forbidden) return t(forbidden);
  if (error === 'rate_limited' && retryAfterMs > 0) {
    return tp('err.rateLimitedFor', Math.max(1, Math.ceil(retryAfterMs / 60_000)));
  }
  return t(own(CHAT_ERROR_KEYS, error) ?? 'err.internal');
}

export const toastChatError = (failure: HvChatFailure) => toast.error(chatErrorText(getHvChatTranslator(), failure));
