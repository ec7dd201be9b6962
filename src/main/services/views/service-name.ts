// What a service is called in notices to the user.

import { shortenToCharacters } from '../../../shared/base/cut-text';
import type { ViewsDeps } from './views-deps';

const NAME_MAX = 80;

export function serviceNameOf(id: string, { registry, getDefinition }: Pick<ViewsDeps, 'registry' | 'getDefinition'>) {
  const service = registry.get(id);
  const name = service?.name.trim() || (service && getDefinition(service.type)?.name) || id;
  return shortenToCharacters(name, NAME_MAX);
}
