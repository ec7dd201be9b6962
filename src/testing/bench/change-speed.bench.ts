// Measures how long one change of a service or workspace takes until it is kept in memory and announced, with as
// many of them as a user can have. The writing of the files comes later and does not count.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { nullLogger } from '../../main/base/logging/logger';
import { createSettingsService } from '../../main/base/settings/settings-service';
import { getDefinition } from '../../main/services/catalog/catalog';
import { createServiceRegistry } from '../../main/services/registry/registry';
import { createWorkspaceService, type WorkspaceService } from '../../main/services/workspaces/workspace-service';
import { MAX_SERVICES } from '../../shared/services/service';
import { MAX_WORKSPACES } from '../../shared/services/workspace';
import { type Figure, median } from './figure';

const RUNS = 500;
const LARGE_ICON = `data:image/png;base64,${'A'.repeat(87_380)}`;

function time(name: string, change: (run: number) => void): Figure {
  for (let run = 0; run < RUNS; run++) change(run); // the first runs measure the compiler
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const startMs = performance.now();
    change(run);
    times.push(performance.now() - startMs);
  }
  return { name, unit: 'ms', ours: median(times), aim: 'below 1 ms' };
}

export async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'change-speed-'));
  const common = { log: nullLogger, lang: () => 'en' as const, debounceMs: 3_600_000 };
  const settings = createSettingsService({ ...common, path: join(folder, 'settings.json') });
  const services = createServiceRegistry({
    ...common,
    path: join(folder, 'services.json'),
    getDefinition,
    refs: { workspaceExists: (id) => workspaces.get(id) !== undefined },
  });
  const workspaces: WorkspaceService = createWorkspaceService({
    ...common,
    path: join(folder, 'workspaces.json'),
    settings,
    services,
    activeService: () => null,
    activateService: () => {},
  });

  try {
    for (let number = 0; number < MAX_WORKSPACES; number++) workspaces.add({ name: `${number}`, icon: '🛒' });
    const workspaceIds = workspaces.list().map(({ id }) => id);
    for (let number = 0; number < MAX_SERVICES; number++) {
      const { id } = services.add({ type: 'custom', url: `https://${number}.example.com/` });
      services.update(id, { iconDataUrl: LARGE_ICON, workspaceId: workspaceIds[number % MAX_WORKSPACES] });
    }
    const ids = services.list().map(({ id }) => id);
    let heard = 0;
    services.onChange((list) => (heard += list.length));
    workspaces.onChange((list) => (heard += list.length));

    const figures = [
      time('mute a service', (run) => services.update(ids[run % ids.length]!, { muted: run % 200 < 100 })),
      time('rename a service', (run) => services.update(ids[run % ids.length]!, { name: `name ${run}` })),
      time('reorder the services', () =>
        services.reorder([...services.list().slice(1), services.list()[0]!].map(({ id }) => id)),
      ),
      time('rename a workspace', (run) =>
        workspaces.update(workspaceIds[run % workspaceIds.length]!, { name: `${run}` }),
      ),
      time('reorder the workspaces', () =>
        workspaces.reorder([...workspaces.list().slice(1), workspaces.list()[0]!].map(({ id }) => id)),
      ),
    ];
    if (heard === 0) throw new Error('no change was announced');
    return figures;
  } finally {
    workspaces.dispose();
    rmSync(folder, { recursive: true });
  }
}
