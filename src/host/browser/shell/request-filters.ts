// Offers the core's request filters to the shell page, as files of its own site: they can be large.
import { randomUUID } from 'node:crypto';
import type { RequestFilter } from '../../api';
import type { FilterPlace } from '../../in-page/request-filters';
import type { SiteFile } from '../target';

const PLACE = /^\/request-filters\/([\w-]+)\/(code\.js|\d+)$/;

export type RequestFilters = ReturnType<typeof createRequestFilters>;

export function createRequestFilters() {
  const inForce = new Map<string, RequestFilter>(); // by the `partition` attribute
  /** Never the same again, so that no older lists come out of a cache. */
  const names = new WeakMap<RequestFilter, string>();

  return Object.freeze({
    set(attribute: string, filter: RequestFilter | null): FilterPlace | null {
      if (!filter) inForce.delete(attribute);
      if (!filter) return null;
      inForce.set(attribute, filter);
      const name = names.get(filter) ?? randomUUID();
      names.set(filter, name);
      return { folder: `/request-filters/${name}`, dataFiles: filter.data.length };
    },
    read(path: string): SiteFile | null {
      const [, name, file = ''] = path.match(PLACE) ?? [];
      const filter = [...inForce.values()].find((known) => names.get(known) === name);
      if (file === 'code.js')
        return filter ? { type: 'text/javascript', body: Buffer.from(`export default ${filter.code}`) } : null;
      const body = filter?.data[Number(file)];
      return body ? { type: 'application/octet-stream', body } : null;
    },
  });
}
