// The frame by which the hub tightens page automation, and the bounds that hold whatever it sends.
import * as v from 'valibot';
import { compareAppVersions } from '../base/app-version';
import { DateTimeSchema } from '../base/date-time';
import { HUB_NAME_PATTERN } from '../base/identifiers';
import { matching, wholeNumber } from '../base/schema-rules';
import {
  AUTOMATION_POLICY_LIMITS,
  AUTOMATION_SCOPES,
  type AutomationScope,
  KILL_SWITCH_REASONS,
  SELECTOR_VERSION_PATTERN,
  scopeCovers,
  WHATSAPP_POLICY_CLAMP,
  WHATSAPP_POLICY_DEFAULTS,
  WHATSAPP_POLICY_KEYS,
  type WhatsAppPolicy,
  type WhatsAppPolicyKey,
} from './automation-policy';

export const KILL_RULE_APP_VERSION_PATTERN = /^\d{1,4}\.\d{1,4}\.\d{1,6}(?:-[0-9A-Za-z.-]{1,16})?$/;

const forEachKey = <T>(make: (key: WhatsAppPolicyKey) => T) =>
  Object.fromEntries(WHATSAPP_POLICY_KEYS.map((key) => [key, make(key)])) as Record<WhatsAppPolicyKey, T>;

export const AutomationKillRuleSchema = v.object({
  id: matching(/^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i),
  service: matching(HUB_NAME_PATTERN),
  scope: v.picklist(AUTOMATION_SCOPES),
  /** Empty: every version. */
  selector_versions: v.pipe(
    v.array(matching(SELECTOR_VERSION_PATTERN)),
    v.maxLength(AUTOMATION_POLICY_LIMITS.selectorVersionsMax),
  ),
  app_min: v.nullable(matching(KILL_RULE_APP_VERSION_PATTERN)),
  app_max: v.nullable(matching(KILL_RULE_APP_VERSION_PATTERN)),
  reason: v.picklist(KILL_SWITCH_REASONS),
  expires_at: v.nullable(DateTimeSchema),
});
export const AutomationPolicyFrameSchema = v.object({
  v: v.literal(1),
  type: v.literal('automation_policy'),
  version: wholeNumber(0, Number.MAX_SAFE_INTEGER),
  whatsapp: v.object(forEachKey(() => wholeNumber(0, 1_000_000))),
  kill: v.pipe(v.array(AutomationKillRuleSchema), v.maxLength(AUTOMATION_POLICY_LIMITS.rulesMax)),
});

export type AutomationKillRule = v.InferOutput<typeof AutomationKillRuleSchema>;
export type AutomationPolicyFrame = v.InferOutput<typeof AutomationPolicyFrameSchema>;
export type ParsedPolicyFrame =
  | { ok: true; frame: AutomationPolicyFrame; clamped: WhatsAppPolicyKey[] }
  | { ok: false; reason: 'too_large' | 'invalid'; detail: string };

export function parseAutomationPolicyFrame(raw: unknown, byteLength = 0): ParsedPolicyFrame {
  if (byteLength > AUTOMATION_POLICY_LIMITS.frameMaxBytes) {
    return { ok: false, reason: 'too_large', detail: `${byteLength} byte` };
  }
  const checked = v.safeParse(AutomationPolicyFrameSchema, raw);
  if (!checked.success) {
    const problems = checked.issues.slice(0, 3).map((issue) => `${v.getDotPath(issue) ?? '(akar)'}: ${issue.type}`);
    return { ok: false, reason: 'invalid', detail: problems.join('; ') };
  }
  const whatsapp = clampWhatsAppPolicy(checked.output.whatsapp);
  const clamped = WHATSAPP_POLICY_KEYS.filter((key) => whatsapp[key] !== checked.output.whatsapp[key]);
  return { ok: true, frame: { ...checked.output, whatsapp }, clamped };
}

export function clampWhatsAppPolicy(given: Readonly<Partial<Record<WhatsAppPolicyKey, unknown>>>): WhatsAppPolicy {
  const policy = forEachKey((key) => {
    const [min, max] = WHATSAPP_POLICY_CLAMP[key];
    const value = Number.isSafeInteger(given[key]) ? (given[key] as number) : WHATSAPP_POLICY_DEFAULTS[key];
    return Math.min(max, Math.max(min, value));
  });
  policy.ai_per_day = Math.min(policy.ai_per_day, policy.total_per_day);
  policy.ai_per_hour = Math.min(policy.ai_per_hour, policy.ai_per_day);
  policy.ai_per_minute = Math.min(policy.ai_per_minute, policy.ai_per_hour, policy.total_per_minute);
  policy.delay_max_s = Math.max(policy.delay_max_s, policy.delay_min_s);
  policy.typing_cps_min = Math.min(policy.typing_cps_min, policy.typing_cps_max);
  return policy;
}

/** The user's own limits can only lower those of the policy. */
export function effectiveAiLimits(given: WhatsAppPolicy, user: { sendPerMinute: number; sendPerHour: number }) {
  const policy = clampWhatsAppPolicy(given);
  const lower = (limit: number, own: number) => (Number.isInteger(own) && own >= 1 ? Math.min(limit, own) : limit);
  return {
    minute: lower(policy.ai_per_minute, user.sendPerMinute),
    hour: lower(policy.ai_per_hour, user.sendPerHour),
    day: policy.ai_per_day,
  };
}

export type KillTarget = {
  serviceType: string;
  op: Exclude<AutomationScope, 'all'>;
  selectorVersion: string | null;
  appVersion: string | null;
  now: number;
};

export function killRuleMatches(rule: AutomationKillRule, target: KillTarget): boolean {
  const { serviceType, op, selectorVersion, appVersion, now } = target;
  if (rule.service !== serviceType || !scopeCovers(rule.scope, op)) return false;
  if (rule.expires_at !== null && Date.parse(rule.expires_at) <= now) return false;
  if (rule.selector_versions.length > 0 && !rule.selector_versions.includes(selectorVersion ?? '')) return false;
  if (rule.app_min === null && rule.app_max === null) return true;
  if (appVersion === null) return false;
  if (rule.app_min !== null && compareAppVersions(appVersion, rule.app_min) < 0) return false;
  return rule.app_max === null || compareAppVersions(appVersion, rule.app_max) <= 0;
}
