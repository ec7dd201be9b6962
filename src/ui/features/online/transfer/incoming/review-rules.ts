// What the dialog of an incoming transfer decides.
import type { TransferAcceptInput } from '../../../../../shared/bridge/requests/transfer';
import type { TransferErrorCode } from '../../../../../shared/online/transfer-contract';
import type {
  TransferHistoryEntry,
  TransferMode,
  TransferPhase,
  TransferredService,
} from '../../../../../shared/online/transfer-status';
import type { ServiceInstance } from '../../../../../shared/services/service';
import { isServiceLocked } from '../../../../state/store/selectors';
import type { ServiceFacts } from '../transfer-rules';

/**
 * Holds the decisions of the incoming dialog as functions without state: how a transfer ended,
 * which local services can be replaced, what is sent on accepting, and which services are new.
 * `buildTransferAcceptInput` builds on `transferTargets`, the same function that fills the rows,
 * so a target blocked there is also refused here.
 */
export type LocalFacts = ServiceFacts & { services: readonly ServiceInstance[] };
export type IncomingOutcome = 'done' | TransferErrorCode;

export function incomingTransferOutcome(
  phase: TransferPhase | undefined,
  entry: TransferHistoryEntry | undefined,
): IncomingOutcome | null {
  // Either source is enough, so a pushed `done` counts before the history has its entry.
  if (phase === 'done' || entry?.status === 'imported') return 'done';
  if (!entry) return phase === 'failed' ? 'import_failed' : null;
  const { status, reason, error } = entry;
  // The user's own rejection is no failure to report, so it gives no outcome.
  if (status === 'rejected') return null;
  if (status === 'expired') return 'transfer_expired';
  if (status === 'canceled' || reason === 'sender_revoked' || reason === 'target_revoked') return 'canceled';
  if (reason === 'decrypt_failed' || reason === 'key_changed') return 'decrypt_failed';
  // Of the remaining cases only these two keep a text of their own. Everything else becomes
  // `import_failed`.
  return reason === 'incompatible' ? reason : error === 'disk_full' ? error : 'import_failed';
}

/** The local services that an arriving one could replace, each with what speaks against it. */
export const transferTargets = ({ type, sourceId }: TransferredService, mode: TransferMode, facts: LocalFacts) =>
  facts.services
    .filter((service) => service.type === type)
    .map(({ id, name }) => {
      // The first obstacle that applies is the one named. In `copy` mode a local service with the
      // id of the arriving one is a `twin`, even if it is locked too. In other modes the same id
      // is no obstacle.
      const obstacle =
        mode === 'copy' && id === sourceId
          ? 'twin'
          : isServiceLocked(facts, id)
            ? 'lockedTarget'
            : facts.states[id]?.transfer
              ? 'busyTarget'
              : null;
      return { id, name, obstacle } as const;
    });

/** `choices` names a local service by source id. One that is no longer possible counts as none. */
export function buildTransferAcceptInput(
  arriving: readonly TransferredService[],
  mode: TransferMode,
  choices: ReadonlyMap<string, string>,
  facts: LocalFacts,
) {
  const targets: TransferAcceptInput['targets'] = {};
  const replaced: Array<{ id: string; name: string; sourceId: string }> = [];
  // Earlier services go first. If two of them chose the same local service, the first replaces it
  // and the second becomes new.
  for (const service of arriving) {
    const { sourceId } = service;
    const local = transferTargets(service, mode, facts).find(
      ({ id, obstacle }) => id === choices.get(sourceId) && !obstacle && !replaced.some((taken) => taken.id === id),
    );
    targets[sourceId] = local ? { kind: 'replace', instanceId: local.id } : { kind: 'new' };
    if (local) replaced.push({ id: local.id, name: local.name, sourceId });
  }
  // `confirmReplace` follows from the targets alone. Whether the user has ticked the box is up to
  // the caller, whose accept button waits for it.
  return { input: replaced.length > 0 ? { targets, confirmReplace: true } : { targets }, replaced };
}

/** The services that have come since, in the order of the package. */
export function orderByNames(
  idsBefore: readonly string[] | undefined,
  services: readonly ServiceInstance[],
  names: readonly string[],
) {
  // For the names Mail and Chat, Chat gets 1 and an unlisted name gets 2, so it goes last. Equal
  // names share a place and keep the order of the store.
  const placeOf = ({ name }: ServiceInstance) => (names.includes(name) ? names.indexOf(name) : names.length);
  // `filter` makes a new array, so `sort` does not reorder the one in the store.
  return idsBefore ? services.filter(({ id }) => !idsBefore.includes(id)).sort((a, b) => placeOf(a) - placeOf(b)) : [];
}
