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

const RUNS = 500;
const LARGE_ICON = `data:image/png;base64,${'A'.repeat(87_380)}`;

export type ChangeSpeed = { name: string; medianMs: number; p95Ms: number };

function measure(name: string, change: (run: number) => void): ChangeSpeed {
  for (let run = 0; run < RUNS; run++) change(run); // the first runs measure the compiler
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const startMs = performance.now();
    change(run);
    times.push(performance.now() - startMs);
  }
  times.sort((a, b) => a - b);
  return { name, medianMs: times[RUNS / 2]!, p95Ms: times[Math.floor(RUNS * 0.95)]! };
}

export function measureChangeSpeed(): ChangeSpeed[] {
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
      measure('mute a service', (run) => services.update(ids[run % ids.length]!, { muted: run % 200 < 100 })),
      measure('rename a service', (run) => services.update(ids[run % ids.length]!, { name: `name ${run}` })),
      measure('reorder the services', () =>
        services.reorder([...services.list().slice(1), services.list()[0]!].map(({ id }) => id)),
      ),
      measure('rename a workspace', (run) =>
        workspaces.update(workspaceIds[run % workspaceIds.length]!, { name: `${run}` }),
      ),
      measure('reorder the workspaces', () =>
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
