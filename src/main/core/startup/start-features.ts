// Starts the features one after the other. One that fails is left out; those that rely on it then stay off too.
import type { Logger } from '../../logging/log';
import type { Feature } from '../feature';

/** By name, in the order in which they start. */
export type StartableFeatures = Readonly<Record<string, Pick<Feature, 'needs' | 'start'>>>;

export type FeatureStarterDeps = {
  log: Pick<Logger, 'error'>;
  onFailed: (error: unknown) => void;
};

export function startFeatures(features: StartableFeatures, { log, onFailed }: FeatureStarterDeps): void {
  const started = new Set<string>();
  for (const [name, feature] of Object.entries(features)) {
    const missing = (feature.needs ?? []).filter((other) => !started.has(other));
    if (missing.length > 0) {
      log.error('modul tidak dijalankan: yang diandalkannya gagal start', { module: name, missing });
      continue;
    }
    try {
      feature.start?.();
      started.add(name);
    } catch (err) {
      log.error('modul gagal start; aplikasi berjalan tanpa modul ini', { module: name, err });
      onFailed(err);
    }
  }
}
