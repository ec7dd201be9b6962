// What the hub learns of the health of page automation. Nothing here can hold a text, a name or a number of a chat.
import * as v from 'valibot';
import { matching, wholeNumber } from '../base/schema-rules';
import { AUTOMATION_DIAG_LIMITS, AUTOMATION_DIAG_STEPS, SELECTOR_VERSION_PATTERN } from './automation-policy';

export const DIAG_KEY_PATTERN = /^[A-Za-z][A-Za-z0-9]{0,31}$/;
const { maxBytes, countKeysMax, countMin, countMax } = AUTOMATION_DIAG_LIMITS;

export const AutomationDiagSchema = v.strictObject({
  sel: matching(SELECTOR_VERSION_PATTERN),
  /** Where the command ended. */
  step: v.picklist(AUTOMATION_DIAG_STEPS),
  /** Which candidate found each element: 0 the first, -1 none. */
  matched: v.pipe(v.record(matching(DIAG_KEY_PATTERN), wholeNumber(countMin, countMax)), v.maxEntries(countKeysMax)),
  /** Some element was found only by a later candidate. */
  degraded: v.boolean(),
  reload: v.boolean(),
});
export type AutomationDiag = v.InferOutput<typeof AutomationDiagSchema>;
export type DiagStep = AutomationDiag['step'];

export function sanitizeAutomationDiag(raw: unknown): AutomationDiag | null {
  const checked = v.safeParse(AutomationDiagSchema, raw);
  return checked.success && JSON.stringify(checked.output).length <= maxBytes ? checked.output : null;
}
