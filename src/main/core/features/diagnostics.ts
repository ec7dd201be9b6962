// Gives the diagnostics, which are made before the core, a place in the application.
import type { Diagnostics } from '../diagnostics/diagnostics';
import { diagnosticsUiPart } from '../diagnostics/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireDiagnostics({ diagnostics }: FeatureDeps): Feature<Diagnostics, 'diagnostics'> {
  const { start, stop, resumeAfterUpdate, clearLocalData } = diagnostics;
  return { service: diagnostics, ui: diagnosticsUiPart(diagnostics), start, stop, resumeAfterUpdate, clearLocalData };
}
