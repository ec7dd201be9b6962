// What several screens of a transfer decide alike.
import type { Lang } from '../../../../shared/base/language';
import { parseTransferError } from '../../../../shared/online/transfer-contract';
import {
  type IncomingTransfer,
  isAwaitingImport,
  isTransferPhaseActive,
  type OutgoingTransfer,
} from '../../../../shared/online/transfer-status';
import { cleanErrorText } from '../../../state/bridge/error-text';
import type { AppState } from '../../../state/store/app-state';
import { isServiceLocked } from '../../../state/store/selectors';
import type { Dictionary } from '../../../texts/id/dictionary';
import type { Translator } from '../../../texts/translator';

export type ServiceFacts = Pick<AppState, 'states' | 'lock'>;

/**
 * The order counts: a service that is both in a transfer and locked is reported as 'busy'.
 */
export const transferServiceState = (facts: ServiceFacts, id: string) =>
  facts.states[id]?.transfer ? 'busy' : isServiceLocked(facts, id) ? 'locked' : 'ok';

/**
 * Ready means that the user can decide now: the status awaits the import, the services are known
 * and no phase is running. The result holds the same objects as the list, in the same order, on
 * which the section of incoming transfers and the choice of a default review rely.
 */
export const readyIncomingTransfers = (list: readonly IncomingTransfer[]) =>
  list.filter(
    ({ status, services, phase }) => isAwaitingImport(status) && services !== null && !isTransferPhaseActive(phase),
  );

/**
 * Cleaning up counts as active but can no longer be cancelled.
 */
export const canCancel = ({ phase }: OutgoingTransfer) => isTransferPhaseActive(phase) && phase !== 'cleaning_up';

export const namesOf = (services: readonly { name: string }[] | null) => services?.map(({ name }) => name) ?? [];

/**
 * An empty list gives an empty string and one name stands alone. A, B and C give "A, B and C", or
 * "A, B dan C" in Indonesian.
 */
export const joinNames = (names: readonly string[], lang: Lang) =>
  names.length < 2
    ? (names[0] ?? '')
    : `${names.slice(0, -1).join(', ')} ${lang === 'id' ? 'dan' : 'and'} ${names.at(-1)}`;

/** The page has shorter words of its own for the failures that have a code. */
export function errorText(t: Translator<Dictionary>['t'], error: unknown): string {
  const code = parseTransferError(error)?.code;
  // `||` and not `??`, because a cleaned text that is empty must also fall through to the general
  // message.
  return code ? t(`transfer.errors.${code}`) : cleanErrorText(error) || t('transfer.errors.unknown');
}
