// Closes native dialogs about a service while something hides that service.
import { createEvent } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';
import type { DialogGate } from '../../services/permissions/gated-dialog';

export type HidingFacts = {
  isAppLocked(): boolean;
  isServiceLocked(id: string): boolean;
  isPrivacyActive(): boolean;
};

export function createDialogGate(facts: HidingFacts, log: Pick<Logger, 'error'>): DialogGate & { changed(): void } {
  const changed = createEvent<void>((err) => log.error('dialog layanan gagal ditutup', { err }));
  return Object.freeze({
    closed: (id: string) => facts.isAppLocked() || facts.isPrivacyActive() || facts.isServiceLocked(id),
    onChange: changed.on,
    changed: () => changed.emit(),
  });
}
