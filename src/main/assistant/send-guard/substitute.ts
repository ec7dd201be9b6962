// Without the send guard nothing holds back what the assistant sends; the hub's own limits still do.
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';

type Command = { readonly account?: string; readonly service?: string };

const UNAVAILABLE = {
  id: 'Pagar kirim belum tersedia di versi aplikasi ini.',
  en: 'The send guard is not available in this version of the app.',
};

const ignore = () => {};
const unsupported = async () => ({ ok: false, reason: 'unsupported' });

export function createSendGuardSubstitute({ lang, log }: { lang: () => Lang; log: Logger }) {
  const refuse = refuseWith(lang, UNAVAILABLE);

  return markSubstitute({
    /** Lets every message through. */
    preflight: async ({ account, service }: Command, origin: 'ai' | 'web') => ({
      kind: 'ticket',
      instanceId: account ?? '',
      family: service === 'whatsapp' ? 'whatsapp' : 'other',
      origin,
      policy: null,
      reserve: ignore,
      commit: ignore,
      release: ignore,
    }),
    applyPolicy({ version }: { readonly version: unknown }) {
      log.debug('kebijakan otomasi diabaikan stub', { version });
    },
    inventoryExtras: () => ({}),
    observeIncoming: ignore,
    eventsAllowed: () => true,
    readsAllowed: () => true,

    status: () => ({
      available: false,
      policySource: 'default',
      policyVersion: null,
      policyReceivedAt: null,
      ledgerLockedUntil: null,
      instances: [],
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
