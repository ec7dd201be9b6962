// Objects of the page that we look at now and then. The list keeps none of them alive.
import { apply } from './natives';

const Reference = WeakRef;
const { deref } = WeakRef.prototype;

export function createWeakList<Item extends object>() {
  const references = new Set<WeakRef<Item>>();
  const add = references.add.bind(references);
  const forget = references.delete.bind(references);
  const visitAll = references.forEach.bind(references);
  const registry = new FinalizationRegistry(forget);
  const noteEnd = registry.register.bind(registry);

  return {
    add(item: Item) {
      const reference = new Reference(item);
      add(reference);
      noteEnd(item, reference);
    },
    /** Forgets the others, and answers how many are left. */
    keep(isWanted: (item: Item) => boolean): number {
      let count = 0;
      visitAll((reference) => {
        const item = apply(deref, reference, []) as Item | undefined;
        if (item && isWanted(item)) count++;
        else forget(reference);
      });
      return count;
    },
  };
}
