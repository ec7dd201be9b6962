// Without the send guard nothing is sent automatically.
import { WHATSAPP_POLICY_DEFAULTS } from '../../../shared/assistant/automation-policy';
import type { Lang } from '../../../shared/base/language';
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { SendGuard } from './contract';

const UNAVAILABLE = {
  id: 'Pagar kirim belum tersedia di versi aplikasi ini.',
  en: 'The send guard is not available in this version of the app.',
};

const ignore = () => {};
const unsupported = async () => ({ ok: false, reason: 'unsupported' }) as const;

export function createSendGuardSubstitute({ lang }: { lang: () => Lang }): SendGuard {
  const refuse = refuseWith(lang, UNAVAILABLE);

  return markSubstitute({
    preflight: refuse,
    execFor: () => null,
    applyPolicy: ignore,
    inventoryExtras: () => ({}),
    observeIncoming: ignore,
    reportRestriction: ignore,
    recordAutomation: ignore,
    eventsAllowed: () => true,
    readsAllowed: () => true,
    status: () => ({
      available: false,
      policySource: 'default' as const,
      policyVersion: null,
      policyReceivedAt: null,
      ledgerLockedUntil: null,
      instances: [],
      policy: WHATSAPP_POLICY_DEFAULTS,
      pendingApprovals: [],
    }),
    onChange: neverCalls,
    onApprovalRequest: neverCalls,
    consent: unsupported,
    setOptions: unsupported,
    pause: refuse,
    resume: refuse,
    decide: ignore,
    clearLocalData: async () => {},
    start() {},
    stop: async () => {},
  });
}
