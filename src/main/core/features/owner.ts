// Gives the owner gate a place in the application.
import type { OwnerGate } from '../../online/owner/contract';
import { createOwnerSubstitute } from '../../online/owner/substitute';
import { ownerUiPart } from '../../online/owner/ui-part';
import type { Feature } from './feature';

export function wireOwner(): Feature<OwnerGate, 'owner'> {
  const owner = createOwnerSubstitute();
  return { service: owner, ui: ownerUiPart(owner) };
}
