// Three computers edit at random, lose their link, are killed and get in each other's way. They must end equal.
import { expect, onTestFinished, test } from 'vitest';
import { type SyncComputer, startSyncWorld, syncInTurn } from '../../../testing/fixtures/test-sync';

/** `HV_SYNC_SEEDS=200` tries many more. */
const SEEDS = Array.from({ length: Number(process.env.HV_SYNC_SEEDS ?? 3) }, (_, index) => index + 1);
const STEPS = 120;

/**
 * A multiplicative generator whose rolls depend on the seed alone, so a seed that fails draws the
 * same numbers again. Seed 1 starts at 7,919; its first roll makes the state 382,258,049, so
 * `below(3)` would give 2.
 */
function createDice(seed: number) {
  let state = seed * 7_919;
  const below = (limit: number) => {
    // The product stays under 2 ** 53, so the remainder is exact. A state of 0 would stay 0 for
    // good, which small positive seeds do not reach.
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
  // An empty list still costs a roll and gives undefined; callers fall back with `?.` or go
  // through `on`.
  const pick = <T>(list: readonly T[]) => list[below(list.length || 1)];
  const shuffled = (list: readonly { id: string }[]) => {
    const ids = list.map(({ id }) => id);
    // Each round takes one random id out of those left, and `flatMap` unwraps the list of one that
    // `splice` returns. The limit falls from the full length to 1, so it is never 0.
    return list.flatMap(() => ids.splice(below(ids.length), 1));
  };
  return { below, pick, shuffled };
}

/** By names, since ids may differ. A service may keep its route where another computer has deleted that profile. */
function picture({ registry, workspaces, network, settings }: SyncComputer) {
  // Only settings that the steps change are compared; `includeNetworkSecrets` is rolled for each
  // computer and may differ. Services and workspaces keep their list order, which has to converge
  // too, while profiles are sorted because the document holds no order for them.
  const { theme, sidebar, hibernation } = settings.get();
  return {
    services: registry.list().map(({ name, muted, workspaceId, networkProfileId }) => ({
      name,
      muted,
      workspace: workspaces.get(workspaceId ?? '')?.name,
      hasLastingProfile: networkProfileId === network.list().find((profile) => profile.name === 'lasting')?.id,
    })),
    workspaces: workspaces.list().map(({ name }) => name),
    profiles: network
      .list()
      .map(({ name }) => name)
      .sort(),
    settings: { theme, sidebar, hibernation },
  };
}

test.each(SEEDS)('seed %i', { timeout: 120_000 }, async (seed) => {
  const world = await startSyncWorld();
  onTestFinished(world.stop);
  const all = [await world.addComputer(), await world.addComputer(), await world.addComputer()];
  const { below, pick, shuffled } = createDice(seed);
  let made = 0;
  const newName = () => `name ${++made}`;
  const proxy = (name: string) =>
    ({ name, type: 'http', host: 'proxy.example', port: 8_080, password: newName() }) as const;
  // Runs before the group is formed, so the computers meet with full stores instead of copying one
  // from another.
  for (const computer of all) {
    // Equal things under ids of their own, so that keys and local ids differ.
    const { id: workspaceId } = computer.workspaces.add({ name: 'Work' });
    await computer.network.create(proxy('lasting'));
    computer.registry.update(computer.addService('Mail').id, { workspaceId });
    computer.addService(newName());
    computer.settings.update({ sync: { includeNetworkSecrets: below(2) === 0 } });
    computer.flush();
  }
  await world.formGroup(...all);

  // Does nothing on an empty list, as when every service has been removed.
  const on = <T>(list: readonly T[], act: (chosen: T) => unknown) => list.length > 0 && act(pick(list)!);
  // Steps rename and remove only these. "lasting" is left alone and is the only profile that a
  // step gives to a service, which is why `picture` asks for that one by name.
  const passing = ({ network }: SyncComputer) => network.list().filter(({ name }) => name !== 'lasting');
  const lasting = ({ network }: SyncComputer) => network.list().filter(({ name }) => name === 'lasting');
  const editService = ({ registry }: SyncComputer, patch: object) =>
    on(registry.list(), ({ id }) => registry.update(id, patch));
  // Each entry is equally likely, so one that is listed twice, such as adding a service, comes up
  // in two of 27 steps on average. The last two ignore the computer that was drawn.
  const steps: Array<(computer: SyncComputer) => unknown> = [
    (one) => one.addService(newName()),
    (one) => one.addService(newName()),
    (one) => editService(one, { name: newName() }),
    (one) => editService(one, { muted: below(2) === 0 }),
    (one) => editService(one, { workspaceId: pick(one.workspaces.list())?.id ?? null }),
    (one) => editService(one, { networkProfileId: pick([...lasting(one), null])?.id ?? null }),
    (one) => on(one.registry.list(), ({ id }) => one.registry.remove(id, { clearData: true })),
    (one) => one.registry.reorder(shuffled(one.registry.list())),
    (one) => one.workspaces.add({ name: newName() }),
    (one) => on(one.workspaces.list(), ({ id }) => one.workspaces.update(id, { name: newName() })),
    (one) => on(one.workspaces.list(), ({ id }) => one.workspaces.remove(id, { moveServicesTo: null })),
    (one) => one.workspaces.reorder(shuffled(one.workspaces.list())),
    (one) => one.network.create(proxy(newName())),
    (one) => on(passing(one), ({ id }) => one.network.update(id, proxy(newName()))),
    (one) => on(passing(one), ({ id }) => one.network.remove(id)),
    (one) => one.settings.update({ theme: pick(['dark', 'light', 'system'] as const) }),
    (one) =>
      one.settings.update({ sidebar: { compact: below(2) === 0 }, hibernation: { afterMinutes: 5 + below(99) } }),
    (one) => Object.assign(one.world, { isOnline: below(3) > 0 }),
    (one) => one.kill(),
    (one) => one.restart(),
    (one) => one.flush(),
    (one) => one.sync.resolveHold(pick(['delete', 'restore'] as const)!),
    (one) => one.sync.syncNow(),
    (one) => one.sync.syncNow(),
    (one) => one.sync.syncNow().then(() => one.kill()),
    () => Promise.all(all.map(({ sync }) => sync.syncNow())),
    () => world.rig.server.mischief.answer(/^\/v1\/sync/, 'lose_answer', 1),
  ];
  // Awaited one at a time, so rounds of different computers overlap only in the step that starts
  // them all together.
  for (let step = 0; step < STEPS; step++) await pick(steps)!(pick(all)!);

  // A step may have left any of them offline, and then the rounds below could not bring them
  // together.
  for (const computer of all) computer.world.isOnline = true;
  // One turn is not enough: what the last computer sends reaches the first only in the next turn.
  // Holds are all answered alike, so that none stays open.
  for (let turn = 0; turn < 5; turn++) {
    for (const { sync } of all) if ((await sync.syncNow()).hold) await sync.resolveHold('delete');
  }
  const [first, ...others] = all.map(picture);
  expect(others).toEqual([first, first]);

  // Taken once all are equal. Two more rounds for each computer must leave this version as it is;
  // a computer that keeps writing without a change would raise it.
  const settled = all[0]!.sync.status().remoteVersion;
  await syncInTurn(...all, ...all);
  const quiet = { state: 'idle', remoteVersion: settled };
  expect(all.map(({ sync }) => sync.status())).toMatchObject([quiet, quiet, quiet]);
  // Lost links, lost answers and kills are part of the run, so none of them may leave a line that
  // starts with "error".
  expect(all.flatMap(({ logged }) => logged.filter((line) => line.startsWith('error')))).toEqual([]);
});
