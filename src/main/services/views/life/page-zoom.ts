// The zoom of a service's page, kept in the service's record.
import { errName } from '../../../../shared/base/error-name';
import type { ViewEntry } from '../service-view';
import type { ViewsDeps } from '../views-deps';

const ZOOM_LEVELS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2] as const;
const SAME = 0.001;

export type ZoomAction = 'in' | 'out' | 'reset';

export function nextZoom(current: number, action: ZoomAction): number {
  const from = Number.isFinite(current) ? current : 1;
  if (action === 'reset') return 1;
  if (action === 'in') return ZOOM_LEVELS.find((step) => step > from + SAME) ?? ZOOM_LEVELS.at(-1)!;
  return ZOOM_LEVELS.findLast((step) => step < from - SAME) ?? ZOOM_LEVELS[0];
}

export type PageZoom = ReturnType<typeof createPageZoom>;

export type PageZoomDeps = { application: Pick<ViewsDeps, 'registry' | 'log'> };

export function createPageZoom({ application }: PageZoomDeps) {
  const { registry, log } = application;
  return Object.freeze({
    /** Brings the page to the factor of its service's record. */
    apply({ id, page }: ViewEntry) {
      if (page.isDestroyed) return;
      const wanted = registry.get(id)?.zoom ?? 1;
      if (Math.abs(page.zoom - wanted) > SAME) page.setZoom(wanted);
    },

    /** The stored factor, which reaches the page as a change of the record; null: the service is gone or refused. */
    zoomBy(id: string, action: ZoomAction): number | null {
      const service = registry.get(id);
      if (!service) return null;
      const next = nextZoom(service.zoom, action);
      if (Math.abs(next - service.zoom) < SAME) return service.zoom;
      try {
        return registry.update(id, { zoom: next }).zoom;
      } catch (error) {
        log.warn('zoom layanan gagal disimpan', { id, errName: errName(error) });
        return null;
      }
    },
  });
}
