// Tells beside the pages themselves which of their requests the filter lists may stop: the core is asked about those
// alone, and its answer decides. So this may stop too much, but never too little.
import { FiltersEngine, Request } from '@ghostery/adblocker';

type RequestOfScript = { url: string; type: 'xhr' | 'ping'; initiator: string | null };

export default function createFilter(lists: readonly Uint8Array[]) {
  const engines = lists.map((list) => FiltersEngine.deserialize(list));
  return ({ url, type, initiator }: RequestOfScript): boolean => {
    const request = Request.fromRawDetails({ url, type, sourceUrl: initiator === 'null' ? '' : (initiator ?? '') });
    return engines.some((engine) => engine.match(request).match);
  };
}
