// What the pages of a service may be granted, by what the service is for.
import type { CatalogPermission } from '../../../shared/services/catalog';

export const CLIP: readonly CatalogPermission[] = ['clipboard-sanitized-write'];
export const VOICE: readonly CatalogPermission[] = ['media', ...CLIP];
export const CALLS: readonly CatalogPermission[] = ['media', ...CLIP, 'fullscreen'];
export const MEETINGS: readonly CatalogPermission[] = ['media', 'display-capture', ...CLIP, 'fullscreen'];
export const SCREEN_SHARING: readonly CatalogPermission[] = ['media', 'display-capture', ...CLIP];
export const MEDIA_PLAYBACK: readonly CatalogPermission[] = ['mediaKeySystem', 'fullscreen', ...CLIP];
export const DOCUMENTS: readonly CatalogPermission[] = [...CLIP, 'fullscreen'];
