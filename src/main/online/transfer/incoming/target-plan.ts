// Checks the user's choice of which arriving service is new, and which takes the place of one that is here.
import type { TransferAcceptInput } from '../../../../shared/bridge/requests/transfer';
import { MAX_SERVICES } from '../../../../shared/services/service';
import type { Manifest, ManifestService } from '../package/manifest';
import type { TransferDeps } from '../transfer-deps';
import { coreError } from '../transfer-errors';
import type { TransferText, TransferTextKey } from '../transfer-texts';

export type TargetPlanDeps = Pick<TransferDeps, 'registry' | 'runtime' | 'lock'> & { text: TransferText };
/** For each service of the manifest, the id of the one that it replaces. */
export type TargetPlan = ReadonlyArray<string | null>;

export function planTargets(
  { registry, runtime, lock, text }: TargetPlanDeps,
  { services, mode }: Manifest,
  { targets, confirmReplace }: TransferAcceptInput,
): TargetPlan {
  const invalid = (key: TransferTextKey, name = '') => coreError(text, 'invalid_argument', key, { name });
  const plan: Array<string | null> = [];

  function needReplaceable(id: string, { sourceId, type }: ManifestService) {
    const local = registry.get(id);
    if (!local) throw coreError(text, 'not_found', 'err.serviceNotFound');
    if (local.type !== type) throw invalid('err.replaceType');
    if (plan.includes(id)) throw invalid('err.replaceTwice');
    if (lock.isServiceLocked(id)) throw coreError(text, 'locked', 'err.replaceLocked', { name: local.name });
    // Sync would carry its removal to the original.
    if (mode === 'copy' && id === sourceId) throw invalid('err.copyTwin', local.name);
    if (runtime.get(id)?.transfer) throw invalid('err.serviceBusy', local.name);
    return id;
  }

  if (Object.keys(targets).some((id) => !services.some(({ sourceId }) => sourceId === id)))
    throw invalid('err.unknownService');
  for (const service of services) {
    const target = targets[service.sourceId];
    plan.push(target?.kind === 'replace' ? needReplaceable(target.instanceId, service) : null);
  }
  if (plan.some((id) => id !== null) && confirmReplace !== true) throw invalid('err.replaceConfirm');
  // A replaced service goes only after its successor has come.
  if (registry.list().length + plan.length > MAX_SERVICES)
    throw coreError(text, 'max_services', 'err.maxServices', { max: MAX_SERVICES });
  return plan;
}
