// What it costs to watch a list of 400 chats in which nothing happens. The watched and the unwatched computer run at
// once, for one whole lease, whose renewal is followed by ten seconds of quicker reading.
import { setTimeout as pause } from 'node:timers/promises';
import { startLinkedApplication } from '../desk/assisted-application';
import { until } from '../desk/private-desktop';
import { PRACTICE_SERVICES } from '../practice-pages/practice-by-hand';
import type { Figure } from './figure';
import { measureCpu } from './processes';

const SETTLE_MS = 30_000;
const SECONDS = 60;

export async function measure(): Promise<Figure[]> {
  const start = () => startLinkedApplication();
  const all = await Promise.all([start(), ...PRACTICE_SERVICES.map(start)]);
  try {
    for (const [index, { id }] of PRACTICE_SERVICES.entries()) {
      const { watch, copyOf } = all[index + 1]!;
      watch(id);
      await until(() => copyOf(id)?.state === 'ok', 'the chat list', 60_000);
    }
    await pause(SETTLE_MS);
    const [unwatched, ...watched] = await Promise.all(all.map(({ app }) => measureCpu(app.processId(), SECONDS)));
    return PRACTICE_SERVICES.map(({ name }, index) => ({
      name: `watching a quiet list in ${name}, ${index === 0 ? 'in front' : 'hidden'}`,
      unit: '% of a core',
      ours: watched[index]!,
      browsers: unwatched!,
      besideName: 'unwatched',
      aim: '1 % more',
    }));
  } finally {
    await Promise.all(all.map(({ stop }) => stop()));
  }
}
