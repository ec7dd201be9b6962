// The text that the user accepts, and the digest that proves which one it was.
import type { ConsentKind, WhatsAppPolicy } from '../../../../../shared/assistant/automation-policy';
import type { SendGuardTranslator } from '../guard-status';

export type ConsentTexts = { readonly title: string; readonly body: string; readonly check: string };

export function consentTexts(kind: ConsentKind, { t }: SendGuardTranslator, policy: WhatsAppPolicy): ConsentTexts {
  const group = kind === 'wa_send_risk' ? 'consent.sendRisk' : 'consent.newContacts';
  const figures = {
    perMinute: policy.total_per_minute,
    perDay: policy.total_per_day,
    replyHours: policy.reply_window_h,
    n: policy.new_contacts_per_day,
  };
  return { title: t(`${group}.title`), body: t(`${group}.body`, figures), check: t(`${group}.check`) };
}

export async function consentTextDigest({ title, body, check }: ConsentTexts): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode([title, body, check].join('\n\n')));
  return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}
