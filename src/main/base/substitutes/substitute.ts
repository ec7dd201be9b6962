// A substitute stands in for a feature that is missing: it offers the same operations, changes nothing, and says that
// there is nothing. Who must not take one for the real thing can ask.

const substitutes = new WeakSet<object>();

export function markContractStub<Service extends object>(service: Service): Readonly<Service> {
  substitutes.add(service);
  return Object.freeze(service);
}

/** False for a real service, and for none at all. */
export const isContractStub = (service: unknown): boolean =>
  typeof service === 'object' && service !== null && substitutes.has(service);

/** For what would tell of changes: there never are any. */
export const neverCalls = (_listener: (value: never) => void) => () => {};
