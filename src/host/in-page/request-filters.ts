// Runs the core's request filters inside the shell page, which need not ask about what they let pass.
import type { RequestAsked } from './request-questions';

/** Where the shell page finds one: see browser/shell/request-filters.ts. */
export type FilterPlace = { folder: string; dataFiles: number };
type Filter = (request: Pick<RequestAsked, 'url' | 'type' | 'initiator'>) => boolean;

async function readData(address: string): Promise<Uint8Array> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
  return new Uint8Array(await answer.arrayBuffer());
}

async function load({ folder, dataFiles }: FilterPlace): Promise<Filter> {
  const data = Array.from({ length: dataFiles }, (_, index) => readData(`${folder}/${index}`));
  const { default: create } = await import(/* @vite-ignore */ `${folder}/code.js`);
  return create(await Promise.all(data));
}

export function createRequestFilters() {
  const foldersInForce = new Map<string, string>(); // by partition
  const filters = new Map<string, Filter | null>(); // by folder; null: on its way

  return {
    async set(partition: string, place: FilterPlace | null) {
      if (place) foldersInForce.set(partition, place.folder);
      else foldersInForce.delete(partition);
      const inForce = new Set(foldersInForce.values());
      for (const folder of filters.keys()) if (!inForce.has(folder)) filters.delete(folder);
      if (!place || filters.has(place.folder)) return;
      filters.set(place.folder, null);
      const filter = await load(place);
      if (filters.has(place.folder)) filters.set(place.folder, filter);
    },
    /** Also as long as the partition's filter is not there yet. */
    mustAsk(partition: string, request: Parameters<Filter>[0]): boolean {
      const filter = filters.get(foldersInForce.get(partition) ?? '');
      try {
        return filter?.(request) !== false;
      } catch {
        return true;
      }
    },
  };
}
