// The checks that need no page: kill rule, consent, pause, and the limits. The first hit refuses.
import { SEND_GUARD_WINDOWS_MS, sendGuardFamily } from '../../../../shared/assistant/automation-policy';
import type { AutomationKillRule } from '../../../../shared/assistant/policy-frame';
import type { Lang } from '../../../../shared/base/language';
import { activeLockEnd, activePause, findConsent, type SendGuardLedger } from '../ledger/ledger';
import { windowRetryAt } from '../ledger/send-windows';
import { sgText } from '../send-guard-texts';
import type { SendGuardRejection, SendOrigin } from '../send-ticket';
import { reject } from './rejections';
import type { SendLimit } from './send-limits';

/**
 * A service type that is missing here appears in the message as its raw type string.
 */
const SERVICE_NAMES = new Map([
  ['whatsapp', 'WhatsApp'],
  ['telegram', 'Telegram'],
]);

export type Send = {
  readonly commandId: string;
  readonly instanceId: string;
  readonly serviceType: string;
  readonly origin: SendOrigin;
};

export type StandingFacts = {
  ledger: SendGuardLedger;
  send: Send;
  kill: AutomationKillRule | undefined;
  now: number;
  lang: Lang;
};
/**
 * Only checkLimits reads the limits, so checkStanding can be asked again later without working
 * them out.
 */
export type PreCheckFacts = StandingFacts & { limits: readonly SendLimit[] };

function checkKillRule({ kill, send: { serviceType }, lang }: StandingFacts) {
  if (!kill) return null;
  const values = {
    service: SERVICE_NAMES.get(serviceType) ?? serviceType,
    reason: sgText(lang, `reason.${kill.reason}`),
  };
  // A rule without an end parses to NaN, as does a date that cannot be read. Both become null, so
  // the refusal names no time to try again.
  const endsAt = Date.parse(kill.expires_at ?? '');
  return reject(
    lang,
    'automation_disabled',
    'kill_rule',
    'rej.automation_disabled',
    values,
    Number.isNaN(endsAt) ? null : endsAt,
  );
}

/**
 * Other families leave at once, so neither a missing consent, a pause nor the ledger's lock holds
 * them back. For WhatsApp the consent comes first: without it, the refusal does not mention a
 * pause or lock that may also be running.
 */
function checkWhatsAppStanding({ ledger, send: { instanceId, serviceType }, now, lang }: StandingFacts) {
  if (sendGuardFamily(serviceType) !== 'whatsapp') return null;
  if (!findConsent(ledger, instanceId, 'wa_send_risk'))
    return reject(lang, 'consent_required', 'consent', 'rej.consent_required');

  const pause = activePause(ledger, instanceId, now);
  if (pause) {
    const key = pause.reason === 'restricted' ? 'rej.send_paused_restricted' : 'rej.send_paused';
    return reject(lang, 'send_paused', 'pause', key, {}, pause.until);
  }
  // The lock is refused under the limits check, not as a pause, and its end is the time to try
  // again.
  const lockEnd = activeLockEnd(ledger, now);
  return lockEnd === null ? null : reject(lang, 'rate_limited', 'limits', 'rej.ledger_locked', {}, lockEnd);
}

function checkLimits({ limits, now, lang }: PreCheckFacts) {
  // The order of the list decides which full limit is reported. If a minute limit and a day limit
  // are both full and the minute stands first, the caller gets the minute's retry time, and the
  // day limit may refuse that next try.
  for (const { scope, window, max, sends } of limits) {
    const retryAt = windowRetryAt(sends, SEND_GUARD_WINDOWS_MS[window], max, now);
    if (retryAt === null) continue;
    const values = { limit: max, window: sgText(lang, `window.${window}`), scope: sgText(lang, `scope.${scope}`) };
    return reject(lang, 'rate_limited', 'limits', 'rej.rate_limited', values, retryAt);
  }
  return null;
}

/** What the user, the vendor or a restricted account can stop at any moment, also while a message is being typed. */
export const checkStanding = (facts: StandingFacts): SendGuardRejection | null =>
  checkKillRule(facts) ?? checkWhatsAppStanding(facts);

export const checkPre = (facts: PreCheckFacts): SendGuardRejection | null => checkStanding(facts) ?? checkLimits(facts);
