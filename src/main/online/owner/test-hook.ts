// What an end-to-end test may see and do of the owner gate.
import type { OwnerChoice, OwnerStatus } from '../../../shared/online/owner-status';
import type { OwnerGate } from './contract';
import { type OwnerFile, ownerDigest } from './owner-file';

/**
 * Gate and file are shown apart because they can differ: the gate reports `ok` even when writing
 * the file failed.
 */
export function createOwnerTestHook(gate: OwnerGate, file: Pick<OwnerFile, 'path' | 'read'>) {
  const status = (): OwnerStatus => ({ state: gate.state(), hint: gate.hint() });
  return {
    status,
    // The status is read after the choice has settled; a refused choice rejects instead.
    resolve: (choice: OwnerChoice) => gate.resolve(choice).then(status),
    path: file.path,
    storedOwner() {
      const stored = file.read();
      return stored.status === 'ok' ? stored.owner : null;
    },
    digest: ownerDigest,
  };
}
