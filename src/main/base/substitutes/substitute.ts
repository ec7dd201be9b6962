// A substitute stands in for a feature that is missing: it offers the same operations, changes nothing, and says that
// there is nothing. Who must not take one for the real thing can ask.
import type { RequestFeature } from '../../../shared/bridge/ui-messages';
import { REQUESTS_BY_FEATURE } from '../../../shared/bridge/ui-messages';
import type { Answering } from '../ui-parts/requests-from';

const substitutes = new WeakSet<object>();

export function markSubstitute<Service extends object>(service: Service): Readonly<Service> {
  substitutes.add(service);
  return Object.freeze(service);
}

/** False for a real service, and for none at all. */
export const isSubstitute = (service: unknown): boolean =>
  typeof service === 'object' && service !== null && substitutes.has(service);

/** For what would tell of changes: there never are any. */
export const neverCalls = (_listener: (value: never) => void) => () => {};

type Refusals<Feature extends RequestFeature> = { readonly [Name in keyof Answering<Feature>]: () => Promise<never> };

/** An operation for each request of the feature, all of which fail in the same way. */
export function refusalsOf<Feature extends RequestFeature>(
  feature: Feature,
  refuse: () => Promise<never>,
): Refusals<Feature> {
  const names = REQUESTS_BY_FEATURE[feature].map((channel) => channel.slice(channel.indexOf(':') + 1));
  return Object.fromEntries(names.map((name) => [name, refuse])) as Refusals<Feature>;
}
