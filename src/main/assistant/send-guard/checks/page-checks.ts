// The checks of a WhatsApp send that need its chat: new contact, reply window, unanswered, same text.
import { SEND_GUARD_WINDOWS_MS, type WhatsAppPolicy } from '../../../../shared/assistant/automation-policy';
import type { Lang } from '../../../../shared/base/language';
import { chatLastIn, duplicateTextChats, unansweredCount } from '../ledger/chat-history';
import { aliasDigests, textDigest } from '../ledger/digests';
import { findConsent, type SendGuardLedger } from '../ledger/ledger';
import type { SendChatEvidence, SendGuardRejection } from '../send-ticket';
import type { Send } from './pre-checks';
import { reject } from './rejections';

export type PageCheckFacts = { ledger: SendGuardLedger; send: Send; policy: WhatsAppPolicy; now: number; lang: Lang };

export function checkNewContact(facts: PageCheckFacts, isSwitchedOn: boolean): SendGuardRejection | null {
  const { ledger, send, policy, now, lang } = facts;
  if (!isSwitchedOn || !findConsent(ledger, send.instanceId, 'wa_new_contacts')) {
    return reject(lang, 'new_contact_blocked', 'new_contact', 'rej.new_contact_blocked');
  }
  const limit = policy.new_contacts_per_day;
  const used = (ledger.newContacts[send.instanceId] ?? []).filter((at) => at > now - SEND_GUARD_WINDOWS_MS.day).length;
  return used < limit ? null : reject(lang, 'new_contact_blocked', 'new_contact', 'rej.new_contact_quota', { limit });
}

export function checkChat(facts: PageCheckFacts, page: SendChatEvidence, text: string): SendGuardRejection | null {
  const { ledger, send, policy, now, lang } = facts;
  const chat = { instanceId: send.instanceId, digests: aliasDigests(ledger.key, page.refs) };
  const isKnown = chat.digests.length > 0;
  const lastIn = chatLastIn(ledger, chat, page, now);

  const hours = policy.reply_window_h;
  const isReply = isKnown && lastIn !== null && now - lastIn <= hours * SEND_GUARD_WINDOWS_MS.hour;
  if (send.origin === 'ai' && !isReply) {
    return reject(lang, 'reply_window_closed', 'reply_window', 'rej.reply_window_closed', { hours });
  }
  if (!isKnown) return null;

  if (unansweredCount(ledger, chat, lastIn, now) >= policy.unanswered_max) {
    return reject(lang, 'unanswered_limit', 'unanswered', 'rej.unanswered_limit', { limit: policy.unanswered_max });
  }
  const digest = textDigest(ledger.key, text);
  if (digest !== null && duplicateTextChats(ledger, chat, digest, now) >= policy.duplicate_text_max) {
    return reject(lang, 'duplicate_text_limit', 'same_text', 'rej.duplicate_text_limit', {
      limit: policy.duplicate_text_max,
    });
  }
  return null;
}
