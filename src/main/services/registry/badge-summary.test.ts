import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceRuntimeState, ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { badgeSummary } from './badge-summary';

test('counts only the services that want to be counted', () => {
  const service = { enabled: true, showBadge: true, muted: false, badgeStyle: 'count' } as const;
  const unreadOf = (count: number) => ({ unread: count }) as ServiceRuntimeState;
  const states: ServiceRuntimeStates = { a: unreadOf(3), b: unreadOf(50), c: unreadOf(7) };
  const cases: Array<[Partial<ServiceInstance>, { count: number; dot: boolean }]> = [
    [{}, { count: 60, dot: false }],
    [{ muted: true }, { count: 10, dot: false }],
    [{ enabled: false }, { count: 10, dot: false }],
    [{ showBadge: false }, { count: 10, dot: false }],
    [{ badgeStyle: 'dot' }, { count: 10, dot: true }],
  ];
  for (const [change, summary] of cases) {
    const services = ['a', 'b', 'c', 'asleep'].map((id) => ({ ...service, id, ...(id === 'b' && change) }));
    assert.deepEqual(badgeSummary(services, states), summary, JSON.stringify(change));
  }
});
