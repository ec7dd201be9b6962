import { createCoreResource } from './live-resource';

export const diagnosticsResource = createCoreResource('diagnostics:status', 'diagnostics:changed');
