// What the user decides for a WhatsApp service: the consents, and the options that stand on them.
import {
  CONSENT_TEXT_VERSIONS,
  type ConsentKind,
  SHA256_HEX_PATTERN,
  sendGuardFamily,
} from '../../../shared/assistant/automation-policy';
import type {
  ConsentInput,
  ConsentResult,
  GuardOptions,
  GuardOptionsResult,
} from '../../../shared/assistant/send-guard-status';
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { GuardedService } from './guarded-service';
import { findConsent, upsertConsent } from './ledger/ledger';
import type { LedgerStore } from './ledger/ledger-store';
import type { ConsentReceipt, GivenConsent } from './post-consent';
import { sgText } from './send-guard-texts';

export type UserChoicesDeps = {
  store: Pick<LedgerStore, 'get' | 'save'>;
  findService: (id: string) => GuardedService | undefined;
  storeOptions: (id: string, options: GuardOptions) => void;
  recordConsent: (consent: GivenConsent) => Promise<ConsentReceipt>;
  isServiceLocked: (id: string) => boolean;
  newContactsPerDay: () => number;
  announceChange: () => void;
  lang: () => Lang;
  now: () => number;
  log: Logger;
};

export function createUserChoices(deps: UserChoicesDeps) {
  const { store, findService, storeOptions, recordConsent, isServiceLocked, announceChange, lang, now, log } = deps;

  return Object.freeze({
    async consent(
      id: string,
      kind: ConsentKind,
      { locale, textVersion, textSha256 }: ConsentInput,
    ): Promise<ConsentResult> {
      const service = findService(id);
      if (!service) return { ok: false, reason: 'service_not_found' };
      const isCurrentText = textVersion === CONSENT_TEXT_VERSIONS[kind] && SHA256_HEX_PATTERN.test(textSha256);
      if (sendGuardFamily(service.type) !== 'whatsapp' || !isCurrentText) return { ok: false, reason: 'unsupported' };

      const given = {
        instanceId: id,
        kind,
        textVersion,
        locale,
        textSha256,
        acceptedAt: new Date(now()).toISOString(),
      };
      const receipt = await recordConsent({ ...given, serviceType: service.type });
      if (!receipt.ok) {
        log.warn('persetujuan tidak tercatat', { id, kind, reason: receipt.reason });
        return receipt;
      }
      if (!findService(id)) return { ok: false, reason: 'service_not_found' };

      upsertConsent(store.get(), { ...given, recordedAt: receipt.recordedAt, recordId: receipt.id });
      if (!store.save()) log.error('persetujuan tidak tersimpan (berlaku di memori)', { id, kind });
      announceChange();
      return { ok: true };
    },

    async setOptions(id: string, options: GuardOptions): Promise<GuardOptionsResult> {
      if (sendGuardFamily(findService(id)?.type ?? '') !== 'whatsapp') return { ok: false, reason: 'unsupported' };
      if (isServiceLocked(id)) throw new CoreError('locked', sgText(lang(), 'err.locked'));
      if (options.approve === undefined && options.newContacts === undefined) return { ok: true };
      if (options.newContacts) {
        if (deps.newContactsPerDay() <= 0) return { ok: false, reason: 'new_contacts_disabled' };
        if (!findConsent(store.get(), id, 'wa_new_contacts')) return { ok: false, reason: 'consent_required' };
      }
      storeOptions(id, options);
      log.info('opsi pagar kirim diubah', { id, ...options });
      announceChange();
      return { ok: true };
    },
  });
}
