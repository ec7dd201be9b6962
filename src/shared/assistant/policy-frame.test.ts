import { expect, test } from 'vitest';
import { WHATSAPP_POLICY_DEFAULTS } from './automation-policy';
import {
  type AutomationKillRule,
  effectiveAiLimits,
  killRuleMatches,
  parseAutomationPolicyFrame,
} from './policy-frame';

const frameWith = (changes: object) => ({
  v: 1,
  type: 'automation_policy',
  version: 3,
  whatsapp: { ...WHATSAPP_POLICY_DEFAULTS, ...changes },
  kill: [],
});

test.each([
  [{ ai_per_minute: 50 }, { ai_per_minute: 10 }],
  [{ total_per_day: 3 }, { ai_per_minute: 3, ai_per_hour: 3, ai_per_day: 3 }],
  [
    { delay_min_s: 20, typing_cps_min: 12 },
    { delay_max_s: 20, typing_cps_min: 10 },
  ],
  [
    { new_contacts_per_day: 0, unanswered_max: 0, delay_min_s: 1 },
    { unanswered_max: 1, delay_min_s: 2 },
  ],
])('the hub cannot loosen the limits by %j', (sent, forced) => {
  const parsed = parseAutomationPolicyFrame(frameWith(sent));
  expect(parsed).toEqual({ ok: true, frame: frameWith({ ...sent, ...forced }), clamped: Object.keys(forced) });
});

test('a frame is refused whole', () => {
  expect(parseAutomationPolicyFrame(frameWith({}), 16_384).ok).toBe(true);
  expect(parseAutomationPolicyFrame(frameWith({}), 16_385)).toEqual({
    ok: false,
    reason: 'too_large',
    detail: '16385 byte',
  });
  expect(parseAutomationPolicyFrame(frameWith({ ai_per_day: 2.5 }))).toMatchObject({
    detail: expect.stringMatching(/^whatsapp\.ai_per_day: /),
  });
});

test("the user's limits only lower those of the policy", () => {
  const limits = effectiveAiLimits(WHATSAPP_POLICY_DEFAULTS, { sendPerMinute: 2, sendPerHour: 100 });
  expect(limits).toEqual({ minute: 2, hour: 40, day: 200 });
});

const RULE: AutomationKillRule = {
  id: '',
  service: 'whatsapp',
  scope: 'all',
  selector_versions: [],
  app_min: null,
  app_max: null,
  reason: 'other',
  expires_at: null,
};
const rules: Array<[Partial<AutomationKillRule>, boolean]> = [
  [{}, true],
  [{ service: 'telegram' }, false],
  [{ scope: 'read' }, false],
  [{ selector_versions: ['a', 'b'] }, true],
  [{ selector_versions: ['c'] }, false],
  [{ app_min: '0.5.0', app_max: '0.5.6' }, true],
  [{ app_min: '0.5.6' }, false],
  [{ app_max: '0.5.5' }, false],
  [{ expires_at: '1970-01-01T00:00:01Z' }, false],
  [{ expires_at: '1970-01-01T00:00:02Z' }, true],
];
test.each(rules)('the kill rule %j', (changes, isMatch) => {
  const target = {
    serviceType: 'whatsapp',
    op: 'send',
    selectorVersion: 'b',
    appVersion: '0.5.6-beta.1',
    now: 1_000,
  } as const;
  expect(killRuleMatches({ ...RULE, ...changes }, target)).toBe(isMatch);
});
