// The automation policy in force: the hub's, its copy in the ledger while the hub is away, or the built-in one.
import { isDeepStrictEqual } from 'node:util';
import {
  SEND_GUARD_LIMITS,
  WHATSAPP_POLICY_DEFAULTS,
  type WhatsAppPolicy,
} from '../../../shared/assistant/automation-policy';
import {
  type AutomationKillRule,
  clampWhatsAppPolicy,
  killRuleMatches,
  parseAutomationPolicyFrame,
} from '../../../shared/assistant/policy-frame';
import type { PolicySource } from '../../../shared/assistant/send-guard-status';
import { attempt } from '../../../shared/base/attempt';
import { APP_VERSION_PATTERN } from '../../../shared/base/identifiers';
import type { HubStatus } from '../../../shared/online/hub-status';
import type { Logger } from '../../base/logging/log';
import type { StoredAutomationPolicy } from './ledger/ledger';
import type { LedgerStore } from './ledger/ledger-store';

export type EffectiveAutomationPolicy = {
  readonly source: PolicySource;
  readonly version: number | null;
  readonly receivedAt: number | null;
  readonly whatsapp: WhatsAppPolicy;
  readonly kill: readonly AutomationKillRule[];
};

const DEFAULT_POLICY: EffectiveAutomationPolicy = Object.freeze({
  source: 'default',
  version: null,
  receivedAt: null,
  whatsapp: WHATSAPP_POLICY_DEFAULTS,
  kill: [],
});

function resolvePolicy(
  stored: StoredAutomationPolicy | null,
  isHubFresh: boolean,
  now: number,
): EffectiveAutomationPolicy {
  if (!stored) return DEFAULT_POLICY;
  const { version, receivedAt, confirmedAt = 0, value } = stored;
  const ageMs = now - Math.max(receivedAt, confirmedAt);
  if (!isHubFresh && Math.abs(ageMs) > SEND_GUARD_LIMITS.storedPolicyMaxAgeMs) return DEFAULT_POLICY;
  const whatsapp = Object.freeze(clampWhatsAppPolicy(value.whatsapp));
  return { source: isHubFresh ? 'hub' : 'stored', version, receivedAt, whatsapp, kill: value.kill };
}

export type PolicyKeeperDeps = {
  store: Pick<LedgerStore, 'get' | 'save'>;
  hubStatus: () => Pick<HubStatus, 'connection' | 'automationPolicySupported'>;
  selectorVersionOf: (serviceType: string) => string | null;
  appVersion: string;
  announceChange: () => void;
  now: () => number;
  log: Logger;
};

export type PolicyKeeper = ReturnType<typeof createPolicyKeeper>;

export function createPolicyKeeper(deps: PolicyKeeperDeps) {
  const { store, hubStatus, selectorVersionOf, announceChange, now, log } = deps;
  const appVersion = APP_VERSION_PATTERN.test(deps.appVersion) ? deps.appVersion : null;
  let hasArrivedInThisRun = false;

  function isHubLinked() {
    const { connection, automationPolicySupported } = hubStatus();
    return (connection === 'connected' || connection === 'paused') && automationPolicySupported === true;
  }
  const isHubFresh = () => hasArrivedInThisRun && attempt(isHubLinked, () => false);
  const current = () => resolvePolicy(store.get().policy, isHubFresh(), now());

  function matchingKill(serviceType: string, op: 'send' | 'read' | 'events') {
    const target = { serviceType, op, selectorVersion: selectorVersionOf(serviceType), appVersion, now: now() };
    return current().kill.find((rule) =>
      attempt(
        () => killRuleMatches(rule, target),
        () => true,
      ),
    );
  }

  return Object.freeze({
    current,
    matchingKill,
    anyKill: (type: string) => matchingKill(type, 'send') ?? matchingKill(type, 'read') ?? matchingKill(type, 'events'),

    apply(raw: unknown) {
      const parsed = parseAutomationPolicyFrame(raw);
      if (!parsed.ok) {
        return log.warn('frame automation_policy tidak sah diabaikan; kebijakan sebelumnya tetap', {
          reason: parsed.reason,
        });
      }
      const { version, whatsapp, kill } = parsed.frame;
      const before = current();
      store.get().policy = { version, receivedAt: now(), confirmedAt: now(), value: { whatsapp, kill: [...kill] } };
      hasArrivedInThisRun = true;
      if (!store.save()) log.warn('kebijakan otomasi tidak tersimpan (berlaku di memori)');
      if (parsed.clamped.length > 0) log.warn('nilai kebijakan otomasi dibatasi', { keys: parsed.clamped });

      if (isDeepStrictEqual({ ...before, receivedAt: 0 }, { ...current(), receivedAt: 0 })) return;
      log.info('kebijakan otomasi diterapkan', { version, killRules: kill.length });
      announceChange();
    },

    /** The copy is trusted for a day after the hub was last seen. Answers whether the ledger has changed. */
    confirm(): boolean {
      const { policy } = store.get();
      if (!policy || !isHubFresh()) return false;
      policy.confirmedAt = now();
      return true;
    },
    forget() {
      hasArrivedInThisRun = false;
    },
  });
}
