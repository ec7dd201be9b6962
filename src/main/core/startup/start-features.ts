// Starts the features, each after those that it relies on. One that fails is left out, and with it all that need it.
import type { Logger } from '../../base/logging/log';
import type { FeatureLife } from '../features/feature';

export type FeatureStarterDeps = {
  log: Pick<Logger, 'error'>;
  onFailed: (error: unknown) => void;
};

export function startFeatures(
  features: Readonly<Record<string, Pick<FeatureLife, 'start'> & { readonly needs?: readonly string[] }>>,
  { log, onFailed }: FeatureStarterDeps,
): void {
  const hasStarted = new Map<string, boolean>();

  function start(name: string): boolean {
    const known = hasStarted.get(name);
    if (known !== undefined) return known;
    hasStarted.set(name, false); // features that need each other never start
    const feature = features[name];
    if (!feature) return false;
    const missing = (feature.needs ?? []).filter((other) => !start(other));
    if (missing.length > 0) {
      log.error('modul tidak dijalankan: yang diandalkannya gagal start', { module: name, missing });
      return false;
    }
    try {
      feature.start?.();
    } catch (err) {
      log.error('modul gagal start; aplikasi berjalan tanpa modul ini', { module: name, err });
      onFailed(err);
      return false;
    }
    hasStarted.set(name, true);
    return true;
  }

  for (const name of Object.keys(features)) start(name);
}
