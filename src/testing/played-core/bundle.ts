// The stand-in core as one script, which a browser runs before the built page.
import { join } from 'node:path';
import { build } from 'vite';

export async function bundleStandInCore(): Promise<string> {
  const lib = {
    entry: join(import.meta.dirname, 'install-stand-in.ts'),
    formats: ['iife' as const],
    name: 'standInCore',
  };
  const bundles = await build({ configFile: false, logLevel: 'error', build: { write: false, lib } });
  const [bundle] = Array.isArray(bundles) ? bundles : [bundles];
  if (!bundle || !('output' in bundle)) throw new Error('the stand-in core was not built');
  return bundle.output[0].code;
}
