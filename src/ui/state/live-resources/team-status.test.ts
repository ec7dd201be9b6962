import { expect, test, vi } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { sampleChannel, sampleTeam, sampleTeamStatus } from '../../../testing/played-core/team-samples';
import { teamStatusResource } from './team-status';

const statusWith = (badge: number, items = [sampleChannel('quiet'), sampleChannel('busy', { badge })]) =>
  sampleTeamStatus({ memberOf: [sampleTeam('Toko', { items }), sampleTeam('Other', { items: [sampleChannel('x')] })] });

test('what a new status only repeats stays the same object, so that it is not drawn again', async () => {
  const { push, request, waiting } = installManualBridge();
  teamStatusResource.ensure();
  await request('team:status').answer(statusWith(0));
  const told = async (status: object) => {
    push('team:changed', undefined);
    await vi.waitFor(() => expect(waiting()).toEqual(['team:status']));
    await request('team:status').answer(status);
    return teamStatusResource.get().data!;
  };
  const first = await told(statusWith(1));
  expect(await told(statusWith(1))).toBe(first);

  const second = await told(statusWith(2));
  expect(second.memberOf[1]).toBe(first.memberOf[1]);
  expect(second.memberOf[0]!.items[0]).toBe(first.memberOf[0]!.items[0]);
  expect(second.memberOf[0]!.items.map(({ badge }) => badge)).toEqual([0, 2]);
  expect(first.memberOf[0]!.items.map(({ badge }) => badge)).toEqual([0, 1]);

  const shorter = await told(statusWith(2, [sampleChannel('quiet')]));
  expect(shorter.memberOf[0]!.items.map(({ name }) => name)).toEqual(['quiet']);
});
