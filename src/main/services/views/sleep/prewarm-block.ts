// Whether a sleeping service may wake in the background because the pointer rests on its icon.
import { fellAsleepByItself } from '../../../../shared/services/auto-sleep';
import type { ServiceRuntimeState } from '../../../../shared/services/runtime-state';
import { isWithin } from '../../../base/limits/rate-gate';

const PREWARM_REPEAT_MS = 15_000;
/** A prewarmed service stays awake at least so long. */
export const PREWARM_MIN_AWAKE_MS = 60_000;

export type PrewarmFacts = {
  isDisposed: boolean;
  isAppLocked: boolean;
  isPrivacyActive: boolean;
  hasUiFailed: boolean;
  hasTeamPanel: boolean;
  hasView: boolean;
  runtime: Pick<ServiceRuntimeState, 'status' | 'sleepReason'> | undefined;
  isCreationBlocked: boolean;
  isServiceLocked: boolean;
  isAutomated: boolean;
  /** Asked last, since it takes a measurement. */
  isMemoryShort: () => boolean;
  prewarmedAt: number | null;
  now: number;
};
export type PrewarmBlock =
  | 'disposed'
  | 'locked'
  | 'privacy'
  | 'ui_suspended'
  | 'team_panel'
  | 'awake'
  | 'not_auto_sleep'
  | 'gate'
  | 'service_locked'
  | 'ai_busy'
  | 'memory'
  | 'recent';

export function prewarmBlock(facts: PrewarmFacts): PrewarmBlock | null {
  if (facts.isDisposed) return 'disposed';
  if (facts.isAppLocked) return 'locked';
  if (facts.isPrivacyActive) return 'privacy';
  if (facts.hasUiFailed) return 'ui_suspended';
  if (facts.hasTeamPanel) return 'team_panel';
  if (facts.hasView) return 'awake';
  if (facts.runtime?.status !== 'hibernated' || !fellAsleepByItself(facts.runtime)) return 'not_auto_sleep';
  if (facts.isCreationBlocked) return 'gate';
  if (facts.isServiceLocked) return 'service_locked';
  if (facts.isAutomated) return 'ai_busy';
  if (facts.isMemoryShort()) return 'memory';
  return isWithin(facts.prewarmedAt, PREWARM_REPEAT_MS, facts.now) ? 'recent' : null;
}
