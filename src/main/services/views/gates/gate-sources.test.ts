import { expect, test } from 'vitest';
import { composeGateSources, createBlock, gateSourcesFrom, mayAttach, NO_GATES } from './gate-sources';

test('a failing source closes its gate, except for a transfer, and is reported', () => {
  const fail = () => {
    throw new Error('unreadable');
  };
  const failed: string[] = [];
  const gates = composeGateSources(
    { ownerBlocked: fail, privacyActive: fail, serviceLocked: fail, transferOutgoing: fail },
    (gate) => failed.push(gate),
  );
  expect([
    gates.ownerBlocked('a'),
    gates.privacyActive(),
    gates.serviceLocked('a'),
    gates.transferOutgoing('a'),
  ]).toEqual([true, true, true, false]);
  expect(failed).toEqual(['ownerBlocked', 'privacyActive', 'serviceLocked', 'transferOutgoing']);
});

test('only an answer of exactly true closes a gate', () => {
  const gates = composeGateSources({ ...NO_GATES, privacyActive: () => 1 as unknown as boolean }, () => {});
  expect(mayAttach(gates, 'a')).toBe(true);
});

test('blocks creation for another owner before a transfer, and hides a locked service alone', () => {
  const runtime = { get: () => ({ transfer: { direction: 'outgoing' } }) as never };
  const lock = { isServiceLocked: (id: string) => id === 'locked' };
  const gates = gateSourcesFrom({ ...NO_GATES, privacyScreen: { isActive: () => false }, lock, runtime });
  expect(createBlock(gates, 'a')).toBe('transfer');
  expect(createBlock({ ...gates, ownerBlocked: () => true }, 'a')).toBe('owner');
  expect([mayAttach(gates, 'locked'), mayAttach(gates, 'open')]).toEqual([false, true]);
});
