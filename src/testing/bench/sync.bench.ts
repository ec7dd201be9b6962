// A round grows no faster than the list of services: one computer sends a change, and the other takes it in.
import { startSyncWorld, syncInTurn } from '../fixtures/test-sync';
import { type Figure, median } from './figure';

/**
 * Builds two groups of two computers, with 100 and with 10 services, and renames the first service
 * again and again to time how the change arrives. groupWith forms a group once and returns the
 * function that times a round in it, so forming the group stays out of the figures.
 */
const ROUNDS = 31;

export async function measure(): Promise<Figure[]> {
  const world = await startSyncWorld();

  async function groupWith(count: number) {
    const [one, two] = [await world.addComputer(), await world.addComputer()];
    const [first] = Array.from({ length: count }, (_, index) => one.addService(`Service ${index}`));
    await world.formGroup(one, two);
    return async (name: string) => {
      one.registry.update(first!.id, { name });
      const startedAt = performance.now();
      await syncInTurn(one, two);
      // Each round needs a new name, or this would pass without any sync.
      if (two.names()[0] !== name) throw new Error('The change did not arrive');
      // Two computers took their turn, so half the time stands for one.
      return (performance.now() - startedAt) / 2;
    };
  }

  try {
    const [timeLarge, timeSmall] = [await groupWith(100), await groupWith(10)];
    const [large, small]: [number[], number[]] = [[], []];
    for (let count = 0; count < ROUNDS; count++) {
      large.push(await timeLarge(`Name ${count}`));
      small.push(await timeSmall(`Name ${count}`));
    }
    const beside = { browsers: median(small), besideName: 'with 10', aim: '15 times' };
    return [{ name: 'a sync round with 100 services', unit: 'ms', ours: median(large), ...beside }];
  } finally {
    await world.stop();
  }
}
