// Whether technical reports are sent, and how many wait.
import type { DiagnosticsStatus } from '../../../shared/app/diagnostics-status';
import { createCoreResource } from './live-resource';

export const diagnosticsResource = createCoreResource<DiagnosticsStatus>('diagnostics:status', 'diagnostics:changed');
