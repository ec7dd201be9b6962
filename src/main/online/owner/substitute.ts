// Without the owner gate, whoever signs in may use what is on this computer.
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';
import type { OwnerGate } from './contract';

export const createOwnerSubstitute = (): OwnerGate =>
  markSubstitute({
    state: () => 'ok' as const,
    hint: () => null,
    awaitingEvaluation: () => false,
    async resolve() {},
    onChange: neverCalls,
  });
