// What an end-to-end test may change about updates. Read only in test mode.
import { parseWhole, type TestOverrideInput } from '../../base/development/test-overrides';

export type UpdateTestOverrides = ReturnType<typeof parseUpdateTestOverrides>;

export function parseUpdateTestOverrides(env: TestOverrideInput['env'], warn: (message: string) => void) {
  const whole = (name: string, min: number, max: number) => parseWhole(env, name, { min, max }, warn) ?? undefined;
  return {
    /** The most that a check waits after an announcement. */
    maxSpreadMs: whole('HV_TEST_UPDATE_JITTER_MS', 0, 600_000),
    /** Since somebody last used this computer. */
    idleSeconds: whole('HV_TEST_IDLE_S', 0, 604_800),
    /** Between two looks whether somebody would be disturbed. */
    idlePollMs: whole('HV_TEST_AUTO_INSTALL_POLL_MS', 100, 600_000),
  };
}
